using System.Buffers.Binary;

namespace Modules.GameServer.Tars;

/// <summary>
/// Reads the fields of a TARS structure without copying the data. Fields must be read in the order of their tags; unknown fields
/// between them are skipped. After the first error <see cref="IsBroken"/> is true and all further reads return default values, so
/// a caller can read the entire message and then check for errors.
/// </summary>
ref struct TarsReader(ReadOnlySpan<byte> data)
{
    /// <summary>
    /// The maximum nesting depth of skipped fields. Each level needs a recursive call, and malicious data must not exhaust the
    /// stack.
    /// </summary>
    const int MaxSkipDepth = 64;

    ReadOnlySpan<byte> remainingData = data;

    public static TarsReader Broken => new(default) { IsBroken = true };

    public bool IsBroken { get; private set; }

    /// <summary>Reads a number of up to 64 bits.</summary>
    public long ReadInt64(int tag, bool optional = false) =>
        TryFindField(tag, optional, out TarsType type) ? ReadNumber(type) : 0;

    /// <summary>Reads a number of up to 32 bits. A number that was written with 64 bits is an error.</summary>
    public int ReadInt32(int tag, bool optional = false)
    {
        if (!TryFindField(tag, optional, out TarsType type))
            return 0;
        if (type == TarsType.Int64)
            return MarkBroken();
        return (int)ReadNumber(type);
    }

    public ReadOnlySpan<byte> ReadText(int tag, bool optional = false)
    {
        if (!TryFindField(tag, optional, out TarsType type))
            return default;
        switch (type)
        {
            case TarsType.ShortText:
                return ReadRaw(ReadRaw(1) is [var length] ? length : 0);
            case TarsType.LongText:
                return ReadRaw(ReadRawInt32());
            default:
                MarkBroken();
                return default;
        }
    }

    public ReadOnlySpan<byte> ReadBytes(int tag, bool optional = false)
    {
        if (!TryFindField(tag, optional, out TarsType type))
            return default;
        if (type == TarsType.Bytes)
            return ReadByteArray();
        MarkBroken();
        return default;
    }

    /// <summary>Enters a nested structure. Its fields can be read until <see cref="LeaveStruct"/> is called.</summary>
    public void EnterStruct(int tag)
    {
        if (TryFindField(tag, optional: false, out TarsType type) && type != TarsType.StructBegin)
            MarkBroken();
    }

    public void LeaveStruct() => SkipToEnd(0);

    bool TryFindField(int tag, bool optional, out TarsType type)
    {
        while (TryPeek(out int nextTag, out type, out int headerLength) && type != TarsType.StructEnd && nextTag <= tag)
        {
            remainingData = remainingData[headerLength..];
            if (nextTag == tag)
                return true;
            SkipValue(type, 0);
        }
        if (!optional)
            MarkBroken();
        return false;
    }

    readonly bool TryPeek(out int tag, out TarsType type, out int length)
    {
        (tag, type, length) = (0, default, 0);
        if (remainingData.IsEmpty)
            return false;
        (tag, type, length) = (remainingData[0] >> 4, (TarsType)(remainingData[0] & 15), 1);
        if (tag < 15)
            return true;
        if (remainingData.Length < 2)
            return false;
        (tag, length) = (remainingData[1], 2);
        return true;
    }

    long ReadNumber(TarsType type)
    {
        switch (type)
        {
            case TarsType.Zero:
                return 0;
            case TarsType.Int8:
                return ReadRaw(1) is [var small] ? (sbyte)small : 0;
            case TarsType.Int16:
                return ReadRaw(2) is { Length: 2 } two ? BinaryPrimitives.ReadInt16BigEndian(two) : 0;
            case TarsType.Int32:
                return ReadRawInt32();
            case TarsType.Int64:
                return ReadRaw(8) is { Length: 8 } eight ? BinaryPrimitives.ReadInt64BigEndian(eight) : 0;
            default:
                return MarkBroken();
        }
    }

    int ReadRawInt32() => ReadRaw(4) is { Length: 4 } four ? BinaryPrimitives.ReadInt32BigEndian(four) : 0;

    /// <summary>Reads a byte array. The data consists of a constant header, the length and the bytes.</summary>
    ReadOnlySpan<byte> ReadByteArray()
    {
        if (ReadRaw(1) is not [0])
            MarkBroken();
        return ReadRaw(ReadInt32(0));
    }

    void SkipValue(TarsType type, int depth)
    {
        if (depth > MaxSkipDepth)
            MarkBroken();
        if (IsBroken)
            return;
        switch (type)
        {
            case TarsType.Float:
                ReadRaw(4);
                break;
            case TarsType.Double:
                ReadRaw(8);
                break;
            case TarsType.ShortText:
                ReadRaw(ReadRaw(1) is [var length] ? length : 0);
                break;
            case TarsType.LongText:
                ReadRaw(ReadRawInt32());
                break;
            case TarsType.Bytes:
                ReadByteArray();
                break;
            case TarsType.List:
                SkipFields(ReadInt32(0), depth);
                break;
            case TarsType.Map:
                SkipFields(2L * ReadInt32(0), depth);
                break;
            case TarsType.StructBegin:
                SkipToEnd(depth + 1);
                break;
            case TarsType.StructEnd:
                break;
            default:
                ReadNumber(type);
                break;
        }
    }

    void SkipFields(long count, int depth)
    {
        for (; count > 0 && !IsBroken; count--)
            SkipField(depth + 1);
    }

    void SkipToEnd(int depth)
    {
        while (!IsBroken && SkipField(depth) != TarsType.StructEnd) { }
    }

    TarsType SkipField(int depth)
    {
        if (TryPeek(out _, out TarsType type, out int headerLength))
        {
            remainingData = remainingData[headerLength..];
            SkipValue(type, depth);
        }
        else
            MarkBroken();
        return type;
    }

    ReadOnlySpan<byte> ReadRaw(int count)
    {
        if ((uint)count > (uint)remainingData.Length)
        {
            MarkBroken();
            return default;
        }
        ReadOnlySpan<byte> result = remainingData[..count];
        remainingData = remainingData[count..];
        return result;
    }

    int MarkBroken()
    {
        IsBroken = true;
        remainingData = default;
        return 0;
    }
}
