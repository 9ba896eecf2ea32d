using System.Globalization;
using System.Runtime.InteropServices;

namespace Client;

/// <summary>
/// Reserves managed memory for the start of the client, so that no garbage collection interrupts it. Garbage collection starts
/// automatically when the reserved amount is used up. The memory consists of 2 MB pages, because the first access to each page is
/// expensive.
/// </summary>
static partial class StartupMemory
{
    const long Size = 200_000_000;
    const int Megabyte = 1 << 20;
    const int UseHugePages = 14;

    public static void Reserve()
    {
        GC.TryStartNoGCRegion(Size);
        // Fill the 32 MB that the heap already had, which consist of small pages. Large objects would otherwise be allocated
        // there.
        for (int i = 0; i < 32; i++)
            GC.AllocateUninitializedArray<byte>(Megabyte);
        foreach (string line in File.ReadLines("/proc/self/maps"))
        {
            // A line looks like "7f0f97075000-7f0fa3a10000 rw-p 00000000 00:00 0".
            string[] words = line.Split('-', ' ');
            nint start = ParseAddress(words[0]),
                length = ParseAddress(words[1]) - start;
            // At this time, the reserved memory is the only region of this size.
            if (length >= Size && words[2].StartsWith("rw", StringComparison.Ordinal))
                madvise(start, length, UseHugePages);
        }
    }

    static nint ParseAddress(string text) => nint.Parse(text, NumberStyles.HexNumber, CultureInfo.InvariantCulture);

    [LibraryImport("libc")]
    private static partial int madvise(nint address, nint length, int advice);
}
