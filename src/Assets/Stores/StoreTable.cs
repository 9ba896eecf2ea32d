using System.Buffers.Binary;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// Reads and writes the table file of a packed store. The header has 256 bytes: "VFSL", a version byte, a flag and an unused
/// count. Each entry has 256 bytes as well.
/// </summary>
static class StoreTable
{
    public const int HeaderSize = 256;
    public const string StoreFilenameSuffix = ".npk";

    const byte Version = 1;
    const int ReadOnlyFlag = 1 << 0;

    static ReadOnlySpan<byte> Magic => "VFSL"u8;

    /// <summary>Reads the header. Returns false if the file is not a table.</summary>
    public static bool TryReadHeader(NativeFile table, out bool isReadOnly)
    {
        Span<byte> header = stackalloc byte[HeaderSize];
        bool isValid = table.ReadAt(0, header) == HeaderSize && header.StartsWith(Magic);
        isReadOnly = isValid && (BinaryPrimitives.ReadInt32LittleEndian(header[5..]) & ReadOnlyFlag) != 0;
        return isValid;
    }

    public static void WriteHeader(NativeFile table)
    {
        Span<byte> header = stackalloc byte[HeaderSize];
        header.Clear();
        Magic.CopyTo(header);
        header[4] = Version;
        table.WriteAt(0, header);
    }

    /// <summary>
    /// Reads all entries. Invalid entries become free ones without a block, and are also added to
    /// <paramref name="invalidEntries"/>.
    /// </summary>
    public static List<PackedFileEntry> ReadEntries(NativeFile table, out List<PackedFileEntry> invalidEntries)
    {
        const int entriesPerRead = 256;
        int count = checked((int)((table.Length - HeaderSize) / PackedFileEntry.EntrySize));
        var entries = new List<PackedFileEntry>(count);
        invalidEntries = [];
        byte[] buffer = new byte[entriesPerRead * PackedFileEntry.EntrySize];
        while (entries.Count < count)
        {
            int byteCount = Math.Min(count - entries.Count, entriesPerRead) * PackedFileEntry.EntrySize;
            ReadExactly(table, GetPosition(entries.Count), buffer.AsSpan(0, byteCount));
            for (int offset = 0; offset < byteCount; offset += PackedFileEntry.EntrySize)
            {
                if (!PackedFileEntry.TryRead(buffer.AsSpan(offset, PackedFileEntry.EntrySize), entries.Count, out var entry))
                    invalidEntries.Add(entry);
                entries.Add(entry);
            }
        }
        return entries;
    }

    public static void WriteEntry(NativeFile table, PackedFileEntry entry)
    {
        Span<byte> slot = stackalloc byte[PackedFileEntry.EntrySize];
        entry.Write(slot);
        table.WriteAt(GetPosition(entry.TableIdx), slot);
    }

    static long GetPosition(int tableIdx) => HeaderSize + (long)tableIdx * PackedFileEntry.EntrySize;

    static void ReadExactly(NativeFile table, long position, Span<byte> buffer)
    {
        if (table.ReadAt(position, buffer) < buffer.Length)
            throw new EndOfStreamException($"[TamberEngine]: Read Failed! offset: {position} n: {buffer.Length}");
    }
}
