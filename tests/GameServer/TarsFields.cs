/*
 * Encodes and decodes tagged binary structures for the server's messages. Parse reads bytes
 * through ParseFields and ParseValue, which call each other for nested structures, and every
 * payload passes the length check in ReadBytes. ToBytes goes the other way through Append and
 * AppendNumber. In both directions a head byte holds the tag in its upper four bits and the type
 * in its lower four, and numbers are big-endian.
 */
using System.Buffers.Binary;
using System.Text;

namespace GameServer;

/// <summary>
/// A TARS structure as tags and values of the types long, string, byte[] or structure. The protocol uses no other types. The
/// implementation deliberately differs from the client's codec, so that tests detect errors in either.
/// </summary>
public sealed class TarsFields : SortedDictionary<int, object>
{
    /// <summary>
    /// The cast unboxes a long, the type that ParseValue stores for every number. An int set
    /// through an initializer therefore throws InvalidCastException here until the structure has
    /// been encoded and parsed.
    /// </summary>
    public long Number(int tag) => TryGetValue(tag, out object? value) ? (long)value : 0;

    public string Text(int tag) => TryGetValue(tag, out object? value) ? (string)value : "";

    public byte[] Blob(int tag) => TryGetValue(tag, out object? value) ? (byte[])value : [];

    /// <summary>
    /// Unlike the other getters, this has no default: a missing tag throws KeyNotFoundException.
    /// </summary>
    public TarsFields Struct(int tag) => (TarsFields)this[tag];

    public static TarsFields Parse(byte[] data)
    {
        var source = new MemoryStream(data);
        TarsFields fields = ParseFields(source);
        // ParseFields also returns at an end marker, so bytes left over after it mean that the
        // outermost structure was closed early.
        return source.Position == source.Length ? fields : throw new InvalidDataException("The structure ends too early.");
    }

    static TarsFields ParseFields(Stream source)
    {
        var fields = new TarsFields();
        int lastTag = -1;
        while (source.ReadByte() is >= 0 and var typeByte)
        {
            if ((typeByte & 15) == 11)
                return fields;
            // 0x16 is tag 1 with type 6. An upper half of 15 means that the tag follows in its own
            // byte; if that byte is missing, -1 fails the order check below.
            int tag = typeByte >> 4 == 15 ? source.ReadByte() : typeByte >> 4;
            if (tag <= lastTag)
                throw new InvalidDataException($"Tag {tag} follows tag {lastTag}.");
            fields[lastTag = tag] = ParseValue(source, typeByte & 15);
        }
        return fields;
    }

    static object ParseValue(Stream source, int type)
    {
        switch (type)
        {
            case 0:
                return (long)(sbyte)ReadBytes(source, 1)[0];
            case 1:
                return (long)BinaryPrimitives.ReadInt16BigEndian(ReadBytes(source, 2));
            case 2:
                return (long)BinaryPrimitives.ReadInt32BigEndian(ReadBytes(source, 4));
            case 3:
                return BinaryPrimitives.ReadInt64BigEndian(ReadBytes(source, 8));
            case 6:
                return Encoding.UTF8.GetString(ReadBytes(source, ReadBytes(source, 1)[0]));
            case 7:
                return Encoding.UTF8.GetString(ReadBytes(source, BinaryPrimitives.ReadInt32BigEndian(ReadBytes(source, 4))));
            case 10:
                return ParseFields(source);
            case 12:
                return 0L;
            case 13:
                if (source.ReadByte() != 0)
                    throw new InvalidDataException("The list does not contain bytes.");
                // The length is a number with its own head. Its tag is 0, so the whole head byte
                // equals the type: 200 bytes are announced as 01 00 C8.
                return ReadBytes(source, (int)(long)ParseValue(source, source.ReadByte()));
            default:
                throw new InvalidDataException($"Type {type} is not supported.");
        }
    }

    static byte[] ReadBytes(Stream source, int count)
    {
        // Checked before the allocation, so that a corrupt length neither reserves memory nor
        // reads past the end.
        if (count < 0 || count > source.Length - source.Position)
            throw new InvalidDataException("A value is longer than its message.");
        byte[] bytes = new byte[count];
        source.ReadExactly(bytes);
        return bytes;
    }

    public byte[] ToBytes()
    {
        var target = new MemoryStream();
        // The sorted dictionary yields ascending tags, as ParseFields demands.
        foreach (var (tag, value) in this)
            Append(target, tag, value);
        return target.ToArray();
    }

    static void Append(Stream target, int tag, object value)
    {
        void WriteHead(int type) => target.WriteByte((byte)(tag * 16 + type));

        switch (value)
        {
            case int or long or uint or ulong or bool:
                // Convert.ToInt64 would throw for a ulong above long.MaxValue, such as a session
                // ID. The cast keeps the bits: ulong.MaxValue - 1001 is written as -1002.
                AppendNumber(target, tag, value is ulong large ? (long)large : Convert.ToInt64(value));
                break;
            case string text:
                byte[] utf8 = Encoding.UTF8.GetBytes(text);
                // The UTF-8 bytes count, not the characters: up to 255 fit the one-byte length.
                WriteHead(utf8.Length < 256 ? 6 : 7);
                target.Write(utf8.Length < 256 ? [(byte)utf8.Length] : BigEndian(utf8.Length, 4));
                target.Write(utf8);
                break;
            case byte[] blob:
                WriteHead(13);
                target.WriteByte(0);
                AppendNumber(target, 0, blob.Length);
                target.Write(blob);
                break;
            case TarsFields fields:
                WriteHead(10);
                target.Write(fields.ToBytes());
                target.WriteByte(11);
                break;
            default:
                throw new ArgumentException($"{value.GetType()} cannot be encoded");
        }
    }

    static void AppendNumber(Stream target, int tag, long value)
    {
        // Picks the smallest size that preserves the value. 200 becomes -56 as an sbyte, so it
        // takes two bytes; 0 needs only its head.
        int size =
            value == 0 ? 0
            : value == (sbyte)value ? 1
            : value == (short)value ? 2
            : value == (int)value ? 4
            : 8;
        int type = size switch
        {
            0 => 12,
            1 => 0,
            2 => 1,
            4 => 2,
            _ => 3,
        };
        target.WriteByte((byte)(tag * 16 + type));
        target.Write(BigEndian(value, size));
    }

    /// <summary>
    /// The highest byte comes first: 0x0102 with size 2 is shifted by 8, then by 0, giving 01 02.
    /// Size 0 gives no bytes.
    /// </summary>
    static byte[] BigEndian(long value, int size) =>
        [.. Enumerable.Range(1, size).Select(index => (byte)(value >> (8 * (size - index))))];
}
