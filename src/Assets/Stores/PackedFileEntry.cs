using System.Buffers.Binary;
using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// One slot of a store's table: a member and the block of the data file that holds it, or a free block. On disk it takes
/// 256 bytes: flag, block offset, block size, file size, name and digest, each text behind a byte with its length.
/// <para>
/// The system writes files to the disk when it likes, so after a power cut a slot can be there without the bytes of its
/// member. Until those are known to be on the disk, the flag therefore has their check sum in its upper 24 bits.
/// </para>
/// </summary>
[ScriptApi]
public sealed class PackedFileEntry(int tableIdx)
{
    public const int EntrySize = 256;
    public const int MaxFilenameLength = 200;

    const int Writing = 1 << 0;
    const int Used = 1 << 1;
    const int Unproven = 1 << 2;
    const uint ChecksumBits = 0xFFFFFF00;
    const int TextPosition = 20;

    int flag;

    public int TableIdx => tableIdx;
    public long BlockOffset { get; set; }
    public int BlockSize { get; set; }
    public int FileSize { get; set; }
    public string Name { get; set; } = "";
    public string Md5 { get; set; } = "";

    /// <summary>The CRC-32 of a member that is being added.</summary>
    public uint Checksum { private get; set; }

    public bool IsUsed => (flag & Used) != 0;

    /// <summary>The member's bytes may not be on the disk yet.</summary>
    public bool IsUnproven => IsUsed && (flag & Unproven) != 0;
    public long BlockEnd => BlockOffset + BlockSize;

    /// <summary>The block of a free slot takes no room on the disk.</summary>
    internal bool IsHole { get; set; }

    public void SetWriting()
    {
        flag = Writing;
        IsHole = false;
    }

    /// <summary>Makes the slot that of a complete member, whose bytes are yet to be proven.</summary>
    public void SetUsed() => flag = FileSize == 0 ? Used : Used | Unproven | (int)(Checksum & ChecksumBits);

    /// <summary>The member's bytes are on the disk.</summary>
    public void SetProven() => flag = Used;

    /// <summary>Whether bytes with this CRC-32 can be those that were added as an unproven member.</summary>
    public bool Fits(uint checksum) => (checksum & ChecksumBits) == ((uint)flag & ChecksumBits);

    /// <summary>Makes the slot a free one, which keeps its block.</summary>
    public void SetFree()
    {
        flag = 0;
        Name = Md5 = "";
    }

    /// <summary>What the slot is once it is a free one, for whoever has to write that first.</summary>
    internal PackedFileEntry AsFree() =>
        new(tableIdx)
        {
            BlockOffset = BlockOffset,
            BlockSize = BlockSize,
            FileSize = FileSize,
        };

    /// <summary>Leaves the block to others.</summary>
    public void DropBlock() => BlockOffset = BlockSize = 0;

    /// <summary>
    /// Reads a slot. The answer is false when its numbers or texts cannot be true; the entry then is a free one without a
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
        var texts = slot[TextPosition..];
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
        var texts = slot[TextPosition..];
        WriteText(ref texts, Name);
        WriteText(ref texts, Md5);
    }

    /// <summary>Throws when a text cannot stand in a slot.</summary>
    public static void CheckText(string text)
    {
        if (text.Length > MaxFilenameLength)
            throw new ArgumentException("[TamberEngine]: Cannot write string longer than 200");
        if (!Ascii.IsValid(text))
            throw new ArgumentException("[TamberEngine]: Cannot write string with non-ASCII code");
    }

    static bool TryReadText(ref ReadOnlySpan<byte> from, out string text)
    {
        text = "";
        if (from.IsEmpty || from[0] >= from.Length || from[0] > MaxFilenameLength)
            return false;
        text = Encoding.UTF8.GetString(from.Slice(1, from[0]));
        from = from[(1 + from[0])..];
        return true;
    }

    static void WriteText(ref Span<byte> to, string text)
    {
        CheckText(text);
        to[0] = (byte)text.Length;
        Encoding.ASCII.GetBytes(text, to[1..]);
        to = to[(1 + text.Length)..];
    }
}
