using System.Globalization;
using System.Runtime.InteropServices;

namespace Client;

/// <summary>
/// What the start needs for its objects, set aside at once: looking for garbage would only hold it up, and begins by itself when so much is
/// in use. It comes in pages of 2 MB, because the first touch of a page takes longer than filling it.
/// </summary>
static partial class StartMemory
{
    const long Size = 200_000_000;
    const int Megabyte = 1 << 20;
    const int InLargePages = 14;

    public static void SetAside()
    {
        GC.TryStartNoGCRegion(Size);
        // Large objects would begin in 32 MB that the heap had before, which come in small pages: nothing else is to fit in there.
        for (int i = 0; i < 32; i++)
            GC.AllocateUninitializedArray<byte>(Megabyte);
        foreach (string line in File.ReadLines("/proc/self/maps"))
        {
            // As "7f0f97075000-7f0fa3a10000 rw-p 00000000 00:00 0".
            string[] words = line.Split('-', ' ');
            nint start = Address(words[0]),
                length = Address(words[1]) - start;
            // Nobody else has taken so much yet.
            if (length >= Size && words[2].StartsWith("rw", StringComparison.Ordinal))
                madvise(start, length, InLargePages);
        }
    }

    static nint Address(string text) => nint.Parse(text, NumberStyles.HexNumber, CultureInfo.InvariantCulture);

    [LibraryImport("libc")]
    private static partial int madvise(nint address, nint length, int advice);
}
