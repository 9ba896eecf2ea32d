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

    public ReadOnlySpan<byte> WrittenData => buffer.AsSpan(0, length);

    public TarsWriter Reset()
    {
        length = 0;
        return this;
    }

    public void WriteInteger(int tag, long value)
    {
        switch (value)
        {
            case 0:
                WriteHeader(tag, TarsType.Zero);
                break;
            case >= sbyte.MinValue and <= sbyte.MaxValue:
                WriteHeader(tag, TarsType.Int8);
                Allocate(1)[0] = (byte)value;
                break;
            case >= short.MinValue and <= short.MaxValue:
                WriteHeader(tag, TarsType.Int16);
                BinaryPrimitives.WriteInt16BigEndian(Allocate(2), (short)value);
                break;
            case >= int.MinValue and <= int.MaxValue:
                WriteHeader(tag, TarsType.Int32);
                BinaryPrimitives.WriteInt32BigEndian(Allocate(4), (int)value);
                break;
            default:
                WriteHeader(tag, TarsType.Int64);
                BinaryPrimitives.WriteInt64BigEndian(Allocate(8), value);
                break;
        }
    }

    public void WriteText(int tag, ReadOnlySpan<byte> utf8)
    {
        if (utf8.Length <= byte.MaxValue)
        {
            WriteHeader(tag, TarsType.ShortText);
            Allocate(1)[0] = (byte)utf8.Length;
        }
        else
        {
            WriteHeader(tag, TarsType.LongText);
            BinaryPrimitives.WriteInt32BigEndian(Allocate(4), utf8.Length);
        }
        utf8.CopyTo(Allocate(utf8.Length));
    }

    public void WriteText(int tag, string text) => WriteText(tag, Encoding.UTF8.GetBytes(text));

    public void WriteBytes(int tag, ReadOnlySpan<byte> value)
    {
        WriteHeader(tag, TarsType.Bytes);
        WriteHeader(0, TarsType.Int8);
        WriteInteger(0, value.Length);
        value.CopyTo(Allocate(value.Length));
    }

    public void BeginStruct(int tag) => WriteHeader(tag, TarsType.StructBegin);

    public void EndStruct() => WriteHeader(0, TarsType.StructEnd);

    /// <summary>
    /// Writes the header of a field. The tag must be less than 15, which is true for all tags of this protocol. Larger tags would
    /// need a second byte.
    /// </summary>
    void WriteHeader(int tag, TarsType type) => Allocate(1)[0] = (byte)(tag << 4 | (int)type);

    Span<byte> Allocate(int count)
    {
        if (buffer.Length - length < count)
            Array.Resize(ref buffer, Math.Max(buffer.Length * 2, length + count));
        length += count;
        return buffer.AsSpan(length - count, count);
    }
}
