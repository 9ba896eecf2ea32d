using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Creates GPU buffers that stay mapped, so that the CPU can write to them at any time. Only read from them with software
/// rendering, where they are in main memory.
/// </summary>
static unsafe class MappedBuffer
{
    public static uint Create(int size, out byte* memory)
    {
        GL gl = Device.Gl;
        MapBufferAccessMask access =
            MapBufferAccessMask.WriteBit | MapBufferAccessMask.PersistentBit | MapBufferAccessMask.CoherentBit;
        if (Device.Driver.IsSoftware)
            access |= MapBufferAccessMask.ReadBit;
        uint buffer = gl.CreateBuffer();
        // The flags have the same values in both enums.
        gl.NamedBufferStorage(buffer, (nuint)size, null, (BufferStorageMask)access);
        memory = (byte*)gl.MapNamedBufferRange(buffer, 0, (nuint)size, access);
        return buffer;
    }
}
