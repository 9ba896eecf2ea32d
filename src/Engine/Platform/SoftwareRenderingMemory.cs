using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// Configures the memory allocator for software rendering with Mesa. Each draw call allocates and frees memory at the top of the
/// heap. By default, the C library returns that memory to the system every time, which halves the drawing speed. Large textures
/// are allocated outside the heap, because the gaps that they leave there are rarely reused.
/// </summary>
static partial class SoftwareRenderingMemory
{
    const int TrimThreshold = -1;
    const int TopPad = -2;
    const int MapThreshold = -3;

    public static void ConfigureAllocator()
    {
        mallopt(TrimThreshold, 256 << 20);
        mallopt(MapThreshold, 32 << 20);
        mallopt(TopPad, 64 << 20);
    }

    [LibraryImport("libc")]
    private static partial int mallopt(int parameter, int value);
}
