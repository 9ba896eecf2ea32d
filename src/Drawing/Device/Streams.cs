namespace Engine.Rendering;

/// <summary>The memory that frames write into for the device.</summary>
static class Streams
{
    /// <summary>Contents of uniform blocks.</summary>
    public static StreamBuffer Uniforms { get; } = new(1 << 18);

    /// <summary>What shaders know of the objects they draw; entry 0 is an object without any transform.</summary>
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

    /// <summary>Which object each instance of a draw is.</summary>
    public static FrameTable<int> Instances { get; } = new("Instances", 0, 4096);

    /// <summary>Where moving objects stood in the frame before.</summary>
    public static FrameTable<Matrix4x4> PreviousMatrices { get; } = new("PreviousMatrices", Matrix4x4.identity);
}
