using System.Buffers.Binary;
using System.Text;

namespace Modules.GameServer.Tars;

/// <summary>
/// Writes the fields of a TARS structure in the order of their tags. Numbers are written in the smallest format that can
/// represent them, regardless of their declared type. The writer can be reused and keeps its memory.
/// </summary>
sealed class TarsWriter
{
    byte[] buffer = new byte[256];
    int length;

    public ReadOnlySpan<byte> Written => buffer.AsSpan(0, length);

    public TarsWriter Start()
    {
        length = 0;
        return this;
    }

    public void Integer(int tag, long value)
    {
        switch (value)
        {
            case 0:
                Head(tag, TarsType.Zero);
                break;
            case >= sbyte.MinValue and <= sbyte.MaxValue:
                Head(tag, TarsType.Int8);
                Take(1)[0] = (byte)value;
                break;
            case >= short.MinValue and <= short.MaxValue:
                Head(tag, TarsType.Int16);
                BinaryPrimitives.WriteInt16BigEndian(Take(2), (short)value);
                break;
            case >= int.MinValue and <= int.MaxValue:
                Head(tag, TarsType.Int32);
                BinaryPrimitives.WriteInt32BigEndian(Take(4), (int)value);
                break;
            default:
                Head(tag, TarsType.Int64);
                BinaryPrimitives.WriteInt64BigEndian(Take(8), value);
                break;
        }
    }

    public void Text(int tag, ReadOnlySpan<byte> utf8)
    {
        if (utf8.Length <= byte.MaxValue)
        {
            Head(tag, TarsType.ShortText);
            Take(1)[0] = (byte)utf8.Length;
        }
        else
        {
            Head(tag, TarsType.LongText);
            BinaryPrimitives.WriteInt32BigEndian(Take(4), utf8.Length);
        }
        utf8.CopyTo(Take(utf8.Length));
    }

    public void Text(int tag, string text) => Text(tag, Encoding.UTF8.GetBytes(text));

    public void Bytes(int tag, ReadOnlySpan<byte> value)
    {
        Head(tag, TarsType.Bytes);
        Head(0, TarsType.Int8);
        Integer(0, value.Length);
        value.CopyTo(Take(value.Length));
    }

    public void BeginStruct(int tag) => Head(tag, TarsType.StructBegin);

    public void EndStruct() => Head(0, TarsType.StructEnd);

    /// <summary>
    /// Writes the header of a field. The tag must be less than 15, which is true for all tags of this protocol. Larger tags would
    /// need a second byte.
    /// </summary>
    void Head(int tag, TarsType type) => Take(1)[0] = (byte)(tag << 4 | (int)type);

    Span<byte> Take(int count)
    {
        if (buffer.Length - length < count)
            Array.Resize(ref buffer, Math.Max(buffer.Length * 2, length + count));
        length += count;
        return buffer.AsSpan(length - count, count);
    }
}
