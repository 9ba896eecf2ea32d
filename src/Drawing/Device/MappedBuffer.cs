using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A buffer of the device that the program writes straight into for as long as it exists. It reads there only where the processor draws,
/// whose own memory it is.
/// </summary>
static unsafe class MappedBuffer
{
    public static uint Create(int bytes, out byte* memory)
    {
        GL gl = Device.Gl;
        MapBufferAccessMask access =
            MapBufferAccessMask.WriteBit | MapBufferAccessMask.PersistentBit | MapBufferAccessMask.CoherentBit;
        if (Device.Driver.IsSoftware)
            access |= MapBufferAccessMask.ReadBit;
        uint buffer = gl.CreateBuffer();
        // Both have the same bits for it.
        gl.NamedBufferStorage(buffer, (nuint)bytes, null, (BufferStorageMask)access);
        memory = (byte*)gl.MapNamedBufferRange(buffer, 0, (nuint)bytes, access);
        return buffer;
    }
}
