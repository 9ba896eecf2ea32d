using System.Globalization;
using System.Runtime.InteropServices;

namespace Client;

/// <summary>
/// Lets the system give the garbage collector memory in pages of 2 MB: the first touch of a page takes longer than filling it, and
/// the start touches 200 MB.
/// </summary>
static partial class LargePages
{
    const int Huge = 14;

    public static void Use()
    {
        if (!OperatingSystem.IsLinux())
            return;
        (nint Start, nint Length) largest = default;
        Span<Range> ends = stackalloc Range[3];
        foreach (string line in File.ReadLines("/proc/self/maps"))
        {
            // As "7f0f97075000-7f1b5c1b0000 ---p 00000000 00:00 0".
            line.AsSpan().SplitAny(ends, "- ");
            nint start = nint.Parse(line.AsSpan(ends[0]), NumberStyles.HexNumber, CultureInfo.InvariantCulture);
            nint length = nint.Parse(line.AsSpan(ends[1]), NumberStyles.HexNumber, CultureInfo.InvariantCulture) - start;
            if (length > largest.Length)
                largest = (start, length);
        }
        // What the collector has set aside for itself is larger than all else.
        madvise(largest.Start, largest.Length, Huge);
    }

    [LibraryImport("libc")]
    private static partial int madvise(nint address, nint length, int advice);
}
