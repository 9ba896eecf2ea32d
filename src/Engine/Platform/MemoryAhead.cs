using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// The first touch of a page of memory takes the system longer than filling it takes us, and the start touches 300 MB. So these come in
/// pages of 2 MB, and another thread touches them ahead of the main one.
/// </summary>
public static partial class MemoryAhead
{
    const int PageSize = 2 << 20;
    const int InLargePages = 14;
    const int Touched = 23;

    /// <summary>What the first scene needs of small objects, and of large ones.</summary>
    const int Objects = 64 << 20;

    /// <summary>Sets memory aside for objects. Looking for garbage, which would only hold the start up, begins once so much is in use.</summary>
    public static void SetAside(long size)
    {
        GC.TryStartNoGCRegion(size);
        foreach (string line in File.ReadLines("/proc/self/maps"))
        {
            // As "7f0f97075000-7f1b5c1b0000 rw-p 00000000 00:00 0".
            string[] words = line.Split('-', ' ');
            nint start = Address(words[0]),
                length = Address(words[1]) - start;
            // Nobody else has taken so much yet.
            if (length < size || !words[2].StartsWith("rw", StringComparison.Ordinal))
                continue;
            madvise(start, length, InLargePages);
            Touch(start, Objects);
        }
    }

    /// <summary>Touches memory on another thread. What is in it stays.</summary>
    internal static void Touch(nint start, int length) =>
        new Thread(() =>
        {
            nint end = start + length;
            for (start &= -PageSize; start < end; start += PageSize)
                madvise(start, PageSize, Touched);
        })
        {
            IsBackground = true,
            Name = "Memory",
        }.Start();

    static nint Address(string text) => nint.Parse(text, NumberStyles.HexNumber, CultureInfo.InvariantCulture);

    [LibraryImport("libc")]
    private static partial int madvise(nint address, nint length, int advice);
}
