namespace Engine.Rendering;

/// <summary>The buffers that are rewritten in each frame.</summary>
static class Streams
{
    /// <summary>Gets the buffer for the content of uniform blocks.</summary>
    public static StreamBuffer Uniforms { get; } = new(1 << 18);

    /// <summary>Gets the data of all drawn objects. Entry 0 is an object without a transform.</summary>
    public static FrameTable<ObjectData> Objects { get; } =
        new(
            "Objects",
            new()
            {
                ObjectToWorld = Matrix4x4.identity,
                RenderingLayerMask = uint.MaxValue,
                LightmapScaleOffset = new(1f, 1f, 0f, 0f),
            }
        );

    /// <summary>Gets the object index of each drawn instance.</summary>
    public static FrameTable<int> Instances { get; } = new("Instances", 0, 4096);

    /// <summary>Gets the transforms that moving objects had in the previous frame.</summary>
    public static FrameTable<Matrix4x4> PreviousMatrices { get; } = new("PreviousMatrices", Matrix4x4.identity);
}
