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
        uint read = Device.Driver.IsSoftware ? (uint)BufferStorageMask.MapReadBit : 0;
        uint buffer = gl.CreateBuffer();
        gl.NamedBufferStorage(
            buffer,
            (nuint)bytes,
            null,
            BufferStorageMask.MapWriteBit
                | BufferStorageMask.MapPersistentBit
                | BufferStorageMask.MapCoherentBit
                | (BufferStorageMask)read
        );
        memory = (byte*)
            gl.MapNamedBufferRange(
                buffer,
                0,
                (nuint)bytes,
                MapBufferAccessMask.WriteBit
                    | MapBufferAccessMask.PersistentBit
                    | MapBufferAccessMask.CoherentBit
                    | (MapBufferAccessMask)read
            );
        return buffer;
    }
}
