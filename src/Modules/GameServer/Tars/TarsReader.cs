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
    const int DeepestSkip = 64;

    ReadOnlySpan<byte> rest = data;

    public static TarsReader Broken => new(default) { IsBroken = true };

    public bool IsBroken { get; private set; }

    /// <summary>Reads a number of up to 64 bits.</summary>
    public long Int64(int tag, bool optional = false) => Find(tag, optional, out TarsType type) ? Number(type) : 0;

    /// <summary>Reads a number of up to 32 bits. A number that was written with 64 bits is an error.</summary>
    public int Int32(int tag, bool optional = false)
    {
        if (!Find(tag, optional, out TarsType type))
            return 0;
        if (type == TarsType.Int64)
            return Break();
        return (int)Number(type);
    }

    public ReadOnlySpan<byte> Text(int tag, bool optional = false)
    {
        if (!Find(tag, optional, out TarsType type))
            return default;
        switch (type)
        {
            case TarsType.ShortText:
                return Take(Take(1) is [var length] ? length : 0);
            case TarsType.LongText:
                return Take(FourBytes());
            default:
                Break();
                return default;
        }
    }

    public ReadOnlySpan<byte> Bytes(int tag, bool optional = false)
    {
        if (!Find(tag, optional, out TarsType type))
            return default;
        if (type == TarsType.Bytes)
            return TakeBytes();
        Break();
        return default;
    }

    /// <summary>Enters a nested structure. Its fields can be read until <see cref="Leave"/> is called.</summary>
    public void Enter(int tag)
    {
        if (Find(tag, optional: false, out TarsType type) && type != TarsType.StructBegin)
            Break();
    }

    public void Leave() => SkipToEnd(0);

    bool Find(int tag, bool optional, out TarsType type)
    {
        while (TryPeek(out int next, out type, out int head) && type != TarsType.StructEnd && next <= tag)
        {
            rest = rest[head..];
            if (next == tag)
                return true;
            Skip(type, 0);
        }
        if (!optional)
            Break();
        return false;
    }

    readonly bool TryPeek(out int tag, out TarsType type, out int length)
    {
        (tag, type, length) = (0, default, 0);
        if (rest.IsEmpty)
            return false;
        (tag, type, length) = (rest[0] >> 4, (TarsType)(rest[0] & 15), 1);
        if (tag < 15)
            return true;
        if (rest.Length < 2)
            return false;
        (tag, length) = (rest[1], 2);
        return true;
    }

    long Number(TarsType type)
    {
        switch (type)
        {
            case TarsType.Zero:
                return 0;
            case TarsType.Int8:
                return Take(1) is [var small] ? (sbyte)small : 0;
            case TarsType.Int16:
                return Take(2) is { Length: 2 } two ? BinaryPrimitives.ReadInt16BigEndian(two) : 0;
            case TarsType.Int32:
                return FourBytes();
            case TarsType.Int64:
                return Take(8) is { Length: 8 } eight ? BinaryPrimitives.ReadInt64BigEndian(eight) : 0;
            default:
                return Break();
        }
    }

    int FourBytes() => Take(4) is { Length: 4 } four ? BinaryPrimitives.ReadInt32BigEndian(four) : 0;

    /// <summary>Reads a byte array. The data consists of a constant header, the length and the bytes.</summary>
    ReadOnlySpan<byte> TakeBytes()
    {
        if (Take(1) is not [0])
            Break();
        return Take(Int32(0));
    }

    void Skip(TarsType type, int depth)
    {
        if (depth > DeepestSkip)
            Break();
        if (IsBroken)
            return;
        switch (type)
        {
            case TarsType.Float:
                Take(4);
                break;
            case TarsType.Double:
                Take(8);
                break;
            case TarsType.ShortText:
                Take(Take(1) is [var length] ? length : 0);
                break;
            case TarsType.LongText:
                Take(FourBytes());
                break;
            case TarsType.Bytes:
                TakeBytes();
                break;
            case TarsType.List:
                SkipFields(Int32(0), depth);
                break;
            case TarsType.Map:
                SkipFields(2L * Int32(0), depth);
                break;
            case TarsType.StructBegin:
                SkipToEnd(depth + 1);
                break;
            case TarsType.StructEnd:
                break;
            default:
                Number(type);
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
        if (TryPeek(out _, out TarsType type, out int head))
        {
            rest = rest[head..];
            Skip(type, depth);
        }
        else
            Break();
        return type;
    }

    ReadOnlySpan<byte> Take(int count)
    {
        if ((uint)count > (uint)rest.Length)
        {
            Break();
            return default;
        }
        ReadOnlySpan<byte> taken = rest[..count];
        rest = rest[count..];
        return taken;
    }

    int Break()
    {
        IsBroken = true;
        rest = default;
        return 0;
    }
}
