using System.Buffers.Binary;
using ZstdSharp;
using ZstdSharp.Unsafe;

namespace Modules.GameServer.Frames;

/// <summary>
/// Converts messages to the frames of a connection and back. A frame consists of a 32-bit word, which contains a marker, two
/// flags and the length, and of the message. Large messages are compressed before they are encrypted.
/// </summary>
/// <param name="crypto">The encryption. If it is null, messages are neither encrypted nor compressed.</param>
/// <param name="onlyEncrypted">Whether to reject unencrypted messages.</param>
sealed class FrameCodec(SecretStream? crypto, bool compresses, bool onlyEncrypted = false) : IDisposable
{
    const int WordSize = 4;
    const byte Mark = 0xA0;
    const byte Encrypted = 1;
    const byte Compressed = 2;
    const int LongestPayload = 0xFFFFFF;

    /// <summary>The size in bytes above which messages are compressed.</summary>
    const int CompressionThreshold = 10240;

    /// <summary>
    /// The maximum size in bytes of a decompressed message. A message that claims to be larger is treated as an attack.
    /// </summary>
    public const int LargestMessage = 64 << 20;

    byte[] plain = [];
    byte[] packed = [];
    byte[] opened = [];
    byte[] unpacked = [];
    Compressor? compressor;
    Decompressor? decompressor;

    /// <summary>Appends the frame of a message. Returns false and writes nothing if the message is too long.</summary>
    public bool TryWrite(ByteBuffer output, in FrameHeader header, ReadOnlySpan<byte> body)
    {
        int length = FrameHeader.Size + body.Length;
        if (crypto is null)
        {
            if (length > LongestPayload)
                return false;
            Span<byte> frame = output.Prepare(WordSize + length);
            WriteWord(frame, 0, length);
            header.Write(frame[WordSize..]);
            body.CopyTo(frame[(WordSize + FrameHeader.Size)..]);
            output.Commit(WordSize + length);
            return true;
        }

        Span<byte> message = Room(ref plain, length);
        header.Write(message);
        body.CopyTo(message[FrameHeader.Size..]);
        byte flags = Encrypted;
        if (compresses && length > CompressionThreshold)
        {
            message = Compress(message);
            flags |= Compressed;
        }
        length = message.Length + Sodium.SealSize;
        if (length > LongestPayload)
            return false;
        Span<byte> target = output.Prepare(WordSize + length);
        WriteWord(target, flags, length);
        crypto.Seal(target[WordSize..], message);
        output.Commit(WordSize + length);
        return true;
    }

    /// <summary>
    /// Reads the first message and returns the size of its frame in bytes. Returns 0 if the frame is incomplete or faulty.
    /// </summary>
    public int Read(ReadOnlySpan<byte> received, out ServerFrame frame, out FrameFault fault)
    {
        frame = default;
        fault = FrameFault.None;
        if (received.Length < WordSize)
            return 0;
        uint word = BinaryPrimitives.ReadUInt32BigEndian(received);
        byte flags = (byte)(word >> 24);
        if ((flags & 0xF0) != Mark)
        {
            fault = FrameFault.NotStarted;
            return 0;
        }
        int length = (int)(word & LongestPayload);
        if (received.Length - WordSize < length)
            return 0;

        ReadOnlySpan<byte> message = received.Slice(WordSize, length);
        if (crypto is not null)
            fault = Unwrap(flags, ref message);
        if (fault == FrameFault.None && message.Length < FrameHeader.Size)
            fault = FrameFault.TooShort;
        if (fault != FrameFault.None)
            return 0;
        frame = new(FrameHeader.Read(message), message[FrameHeader.Size..]);
        return WordSize + length;
    }

    FrameFault Unwrap(byte flags, ref ReadOnlySpan<byte> message)
    {
        if ((flags & Encrypted) != 0)
        {
            if (message.Length < Sodium.SealSize)
                return FrameFault.TooShort;
            Span<byte> target = Room(ref opened, message.Length - Sodium.SealSize);
            if (!crypto!.TryOpen(target, message))
                return FrameFault.NotOpened;
            message = target;
        }
        else if (onlyEncrypted)
            return FrameFault.NotOpened;
        return (flags & Compressed) != 0 ? Decompress(ref message) : FrameFault.None;
    }

    Span<byte> Compress(ReadOnlySpan<byte> message)
    {
        compressor ??= new(level: 1);
        Span<byte> target = Room(ref packed, Compressor.GetCompressBound(message.Length));
        return target[..compressor.Wrap(message, target)];
    }

    unsafe FrameFault Decompress(ref ReadOnlySpan<byte> message)
    {
        ulong size;
        fixed (byte* data = message)
            size = Methods.ZSTD_getFrameContentSize(data, (nuint)message.Length);
        // The two largest values mean that the size is not specified or that the data is not compressed.
        if (size >= ulong.MaxValue - 1)
            return FrameFault.UnknownSize;
        if (size > LargestMessage)
            return FrameFault.TooLarge;
        try
        {
            decompressor ??= new();
            Span<byte> target = Room(ref unpacked, (int)size);
            message = target[..decompressor.Unwrap(message, target)];
            return FrameFault.None;
        }
        catch (ZstdException)
        {
            return FrameFault.NotDecompressed;
        }
    }

    static void WriteWord(Span<byte> target, byte flags, int length) =>
        BinaryPrimitives.WriteUInt32BigEndian(target, (uint)((Mark | flags) << 24 | length));

    /// <summary>Returns a part of a buffer that grows when necessary and is reused.</summary>
    static Span<byte> Room(ref byte[] memory, int size)
    {
        if (memory.Length < size)
            memory = new byte[Math.Max(size, memory.Length * 2)];
        return memory.AsSpan(0, size);
    }

    public void Dispose()
    {
        compressor?.Dispose();
        decompressor?.Dispose();
    }
}
