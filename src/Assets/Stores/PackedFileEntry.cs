using System.Buffers.Binary;
using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// An entry in the table of a store: a member and its block in the data file, or a free block. An entry has 256 bytes on the
/// disk: flag, block offset, block size, file size, name and MD5. Before each text, a byte contains its length.
/// <para>
/// The operating system delays writes to the disk. After a power cut, an entry can therefore exist without the bytes of its
/// member. Until these bytes are known to be on the disk, the upper 24 bits of the flag contain the upper 24 bits of their
/// checksum.
/// </para>
/// </summary>
[ScriptApi]
public sealed class PackedFileEntry(int tableIdx)
{
    public const int EntrySize = 256;
    public const int MaxFilenameLength = 200;

    const int Writing = 1 << 0;
    const int UsedFlag = 1 << 1;
    const int UnflushedFlag = 1 << 2;
    const uint ChecksumBits = 0xFFFFFF00;
    const int TextOffset = 20;

    int flag;

    public int TableIdx => tableIdx;
    public long BlockOffset { get; set; }
    public int BlockSize { get; set; }
    public int FileSize { get; set; }
    public string Name { get; set; } = "";
    public string Md5 { get; set; } = "";

    /// <summary>Sets the CRC-32 of a member that is being added.</summary>
    public uint Checksum { private get; set; }

    public bool IsUsed => (flag & UsedFlag) != 0;

    /// <summary>Gets whether the bytes of the member may not be on the disk yet.</summary>
    public bool IsUnproven => IsUsed && (flag & UnflushedFlag) != 0;
    public long BlockEnd => BlockOffset + BlockSize;

    /// <summary>Gets or sets whether the block of a free entry uses no space on the disk.</summary>
    internal bool IsHole { get; set; }

    public void SetWriting()
    {
        flag = Writing;
        IsHole = false;
    }

    /// <summary>Marks the member as complete. Its bytes may not be on the disk yet.</summary>
    public void SetUsed() => flag = FileSize == 0 ? UsedFlag : UsedFlag | UnflushedFlag | (int)(Checksum & ChecksumBits);

    /// <summary>Records that the bytes of the member are on the disk.</summary>
    public void SetProven() => flag = UsedFlag;

    /// <summary>Returns whether data with this CRC-32 matches the checksum of an unproven member.</summary>
    public bool Fits(uint checksum) => (checksum & ChecksumBits) == ((uint)flag & ChecksumBits);

    /// <summary>Marks the entry as free. It keeps its block.</summary>
    public void SetFree()
    {
        flag = 0;
        Name = Md5 = "";
    }

    /// <summary>
    /// Returns a free copy of the entry, for callers that must write it to the table before they change the entry.
    /// </summary>
    internal PackedFileEntry CreateFreeCopy() =>
        new(tableIdx)
        {
            BlockOffset = BlockOffset,
            BlockSize = BlockSize,
            FileSize = FileSize,
        };

    /// <summary>Removes the block from the entry, so that others can use the space.</summary>
    public void DropBlock() => BlockOffset = BlockSize = 0;

    /// <summary>
    /// Reads an entry. Returns false if it contains invalid values. <paramref name="entry"/> is then a free entry without a
    /// block.
    /// </summary>
    [NoVAzaviz]
    public static bool TryRead(ReadOnlySpan<byte> slot, int tableIdx, out PackedFileEntry entry)
    {
        entry = new(tableIdx);
        int flag = BinaryPrimitives.ReadInt32LittleEndian(slot);
        long blockOffset = BinaryPrimitives.ReadInt64LittleEndian(slot[4..]);
        int blockSize = BinaryPrimitives.ReadInt32LittleEndian(slot[12..]);
        int fileSize = BinaryPrimitives.ReadInt32LittleEndian(slot[16..]);
        var texts = slot[TextOffset..];
        if (
            blockOffset < 0
            || fileSize < 0
            || blockSize < fileSize
            || blockOffset > long.MaxValue - blockSize
            || !TryReadText(ref texts, out string name)
            || !TryReadText(ref texts, out string md5)
        )
            return false;
        entry.flag = flag;
        entry.BlockOffset = blockOffset;
        entry.BlockSize = blockSize;
        entry.FileSize = fileSize;
        entry.Name = name;
        entry.Md5 = md5;
        return true;
    }

    [NoVAzaviz]
    public void Write(Span<byte> slot)
    {
        slot.Clear();
        BinaryPrimitives.WriteInt32LittleEndian(slot, flag);
        BinaryPrimitives.WriteInt64LittleEndian(slot[4..], BlockOffset);
        BinaryPrimitives.WriteInt32LittleEndian(slot[12..], BlockSize);
        BinaryPrimitives.WriteInt32LittleEndian(slot[16..], FileSize);
        var texts = slot[TextOffset..];
        WriteText(ref texts, Name);
        WriteText(ref texts, Md5);
    }

    /// <summary>Throws an exception if a text cannot be stored in an entry.</summary>
    public static void CheckText(string text)
    {
        if (text.Length > MaxFilenameLength)
            throw new ArgumentException("[TamberEngine]: Cannot write string longer than 200");
        if (!Ascii.IsValid(text))
            throw new ArgumentException("[TamberEngine]: Cannot write string with non-ASCII code");
    }

    static bool TryReadText(ref ReadOnlySpan<byte> source, out string text)
    {
        text = "";
        if (source.IsEmpty || source[0] >= source.Length || source[0] > MaxFilenameLength)
            return false;
        text = Encoding.UTF8.GetString(source.Slice(1, source[0]));
        source = source[(1 + source[0])..];
        return true;
    }

    static void WriteText(ref Span<byte> destination, string text)
    {
        CheckText(text);
        destination[0] = (byte)text.Length;
        Encoding.ASCII.GetBytes(text, destination[1..]);
        destination = destination[(1 + text.Length)..];
    }
}
