using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// What every shader can read about the object it draws: an entry of the buffer that content/shaders/include/Object.glsl declares.
/// The two must agree to the byte.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
struct ObjectData
{
    public Matrix4x4 ObjectToWorld;

    /// <summary>Eight light numbers, a byte each, the nearest in the lowest byte.</summary>
    public ulong Lights;
    public uint LightCount;
    public uint RenderingLayerMask;

    /// <summary>Scale and offset of the object's place in its lightmap.</summary>
    public Vector4 LightmapScaleOffset;

    /// <summary>Entries in the other per-object buffers: previous matrices, light probes, bones; 0 is the neutral one.</summary>
    public uint Previous;
    public uint Probe;
    public uint Bones;
    public uint Flags;
}
