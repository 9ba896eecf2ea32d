using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// What every shader can read about the object it draws: an entry of the buffer that content/shaders/include/Object.glsl
/// declares. The two must agree to the byte; entries are as long as whole vectors.
/// </summary>
[StructLayout(LayoutKind.Sequential, Size = 112)]
struct ObjectData
{
    public Matrix4x4 ObjectToWorld;

    /// <summary>Eight light numbers, a byte each, the strongest in the lowest byte.</summary>
    public ulong Lights;
    public uint LightCount;
    public uint RenderingLayerMask;

    /// <summary>Scale and offset of the object's place in its lightmap.</summary>
    public Vector4 LightmapScaleOffset;

    /// <summary>The entry of <see cref="Streams.PreviousMatrices"/>; 0 when the object has not moved.</summary>
    public uint Previous;

    /// <summary>Its own entry of <see cref="Streams.Objects"/>; only among the <see cref="DrawnObjects"/>.</summary>
    public uint Number;

    /// <summary>What each of the eight lights gives of its light, a byte each: see <see cref="LampPlaces"/>.</summary>
    public ulong LightShares;
}
