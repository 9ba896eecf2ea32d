using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// Mesa draws with the processor where there is no graphics card. At each draw call it takes and frees memory at the top
/// of the heap, which the C library gives back to the system every time unless told to keep it: that halves the speed.
/// Large textures stay out of the heap: what they leave there is seldom filled again.
/// </summary>
static partial class SoftwareDrawing
{
    const int TrimThreshold = -1;
    const int TopPad = -2;
    const int MapThreshold = -3;

    public static void Prepare()
    {
        mallopt(TrimThreshold, 256 << 20);
        mallopt(MapThreshold, 32 << 20);
        mallopt(TopPad, 64 << 20);
    }

    [LibraryImport("libc")]
    private static partial int mallopt(int parameter, int value);
}
