using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// The data of an object that all shaders can read. content/shaders/include/Object.glsl declares the same struct, so the layouts
/// must match exactly.
/// </summary>
[StructLayout(LayoutKind.Sequential, Size = 112)]
struct ObjectData
{
    public Matrix4x4 ObjectToWorld;

    /// <summary>The indices of up to eight lights, one byte each. The strongest light is in the lowest byte.</summary>
    public ulong LightIndices;
    public uint LightCount;
    public uint RenderingLayerMask;

    /// <summary>The scale and offset of the object's area in its lightmap.</summary>
    public Vector4 LightmapScaleOffset;

    /// <summary>
    /// The index of the previous transform in <see cref="Streams.PreviousMatrices"/>, or 0 if the object has not moved.
    /// </summary>
    public uint PreviousMatrixIndex;

    /// <summary>The index of the object in <see cref="Streams.Objects"/>. It is only set in <see cref="DrawnObjects"/>.</summary>
    public uint Index;

    /// <summary>The fade weights of the lights, one byte each. See <see cref="LightSlots"/>.</summary>
    public ulong LightWeights;
}
