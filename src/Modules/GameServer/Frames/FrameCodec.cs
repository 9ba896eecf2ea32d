using System.Buffers.Binary;
using ZstdSharp;
using ZstdSharp.Unsafe;

namespace Modules.GameServer.Frames;

/// <summary>
/// Converts messages to the frames of a connection and back. A frame consists of a 32-bit word with a marker, two flags and the
/// length, followed by the message. Large messages are compressed before they are encrypted.
/// </summary>
/// <param name="crypto">The encryption. If it is null, messages are neither encrypted nor compressed.</param>
/// <param name="requireEncryption">
/// Whether to reject unencrypted messages. Has no effect if <paramref name="crypto"/> is null.
/// </param>
sealed class FrameCodec(SecretStream? crypto, bool useCompression, bool requireEncryption = false) : IDisposable
{
    const int WordSize = 4;
    const byte Marker = 0xA0;
    const byte EncryptedFlag = 1;
    const byte CompressedFlag = 2;
    const int MaxPayloadSize = 0xFFFFFF;

    /// <summary>The size in bytes above which messages are compressed.</summary>
    const int CompressionThreshold = 10240;

    /// <summary>
    /// The maximum size in bytes of a decompressed message. A message that claims to be larger is treated as an attack.
    /// </summary>
    public const int MaxMessageSize = 64 << 20;

    byte[] plainBuffer = [];
    byte[] compressedBuffer = [];
    byte[] decryptedBuffer = [];
    byte[] decompressedBuffer = [];
    Compressor? compressor;
    Decompressor? decompressor;

    /// <summary>Appends the frame of a message. Returns false and writes nothing if the message is too long.</summary>
    public bool TryWrite(ByteBuffer output, in FrameHeader header, ReadOnlySpan<byte> body)
    {
        int length = FrameHeader.Size + body.Length;
        if (crypto is null)
        {
            if (length > MaxPayloadSize)
                return false;
            Span<byte> frame = output.Prepare(WordSize + length);
            WriteWord(frame, 0, length);
            header.Write(frame[WordSize..]);
            body.CopyTo(frame[(WordSize + FrameHeader.Size)..]);
            output.Commit(WordSize + length);
            return true;
        }

        Span<byte> message = GetBuffer(ref plainBuffer, length);
        header.Write(message);
        body.CopyTo(message[FrameHeader.Size..]);
        byte flags = EncryptedFlag;
        if (useCompression && length > CompressionThreshold)
        {
            message = Compress(message);
            flags |= CompressedFlag;
        }
        length = message.Length + Sodium.EncryptionOverhead;
        if (length > MaxPayloadSize)
            return false;
        Span<byte> target = output.Prepare(WordSize + length);
        WriteWord(target, flags, length);
        crypto.Encrypt(target[WordSize..], message);
        output.Commit(WordSize + length);
        return true;
    }

    /// <summary>
    /// Reads the first message and returns the size of its frame in bytes. Returns 0 if the frame is incomplete or faulty.
    /// </summary>
    public int Read(ReadOnlySpan<byte> received, out ServerFrame frame, out FrameError error)
    {
        frame = default;
        error = FrameError.None;
        if (received.Length < WordSize)
            return 0;
        uint word = BinaryPrimitives.ReadUInt32BigEndian(received);
        byte flags = (byte)(word >> 24);
        if ((flags & 0xF0) != Marker)
        {
            error = FrameError.InvalidMarker;
            return 0;
        }
        int length = (int)(word & MaxPayloadSize);
        if (received.Length - WordSize < length)
            return 0;

        ReadOnlySpan<byte> message = received.Slice(WordSize, length);
        if (crypto is not null)
            error = DecodeMessage(flags, ref message);
        if (error == FrameError.None && message.Length < FrameHeader.Size)
            error = FrameError.TooShort;
        if (error != FrameError.None)
            return 0;
        frame = new(FrameHeader.Read(message), message[FrameHeader.Size..]);
        return WordSize + length;
    }

    FrameError DecodeMessage(byte flags, ref ReadOnlySpan<byte> message)
    {
        if ((flags & EncryptedFlag) != 0)
        {
            if (message.Length < Sodium.EncryptionOverhead)
                return FrameError.TooShort;
            Span<byte> target = GetBuffer(ref decryptedBuffer, message.Length - Sodium.EncryptionOverhead);
            if (!crypto!.TryDecrypt(target, message))
                return FrameError.DecryptionFailed;
            message = target;
        }
        else if (requireEncryption)
            return FrameError.DecryptionFailed;
        return (flags & CompressedFlag) != 0 ? Decompress(ref message) : FrameError.None;
    }

    Span<byte> Compress(ReadOnlySpan<byte> message)
    {
        compressor ??= new(level: 1);
        Span<byte> target = GetBuffer(ref compressedBuffer, Compressor.GetCompressBound(message.Length));
        return target[..compressor.Wrap(message, target)];
    }

    unsafe FrameError Decompress(ref ReadOnlySpan<byte> message)
    {
        ulong size;
        fixed (byte* data = message)
            size = Methods.ZSTD_getFrameContentSize(data, (nuint)message.Length);
        // The two largest values mean that the size is not specified or that the data is not compressed.
        if (size >= ulong.MaxValue - 1)
            return FrameError.UnknownSize;
        if (size > MaxMessageSize)
            return FrameError.TooLarge;
        try
        {
            decompressor ??= new();
            Span<byte> target = GetBuffer(ref decompressedBuffer, (int)size);
            message = target[..decompressor.Unwrap(message, target)];
            return FrameError.None;
        }
        catch (ZstdException)
        {
            return FrameError.DecompressionFailed;
        }
    }

    static void WriteWord(Span<byte> target, byte flags, int length) =>
        BinaryPrimitives.WriteUInt32BigEndian(target, (uint)((Marker | flags) << 24 | length));

    /// <summary>Returns a part of a buffer that grows when necessary and is reused.</summary>
    static Span<byte> GetBuffer(ref byte[] buffer, int size)
    {
        if (buffer.Length < size)
            buffer = new byte[Math.Max(size, buffer.Length * 2)];
        return buffer.AsSpan(0, size);
    }

    public void Dispose()
    {
        compressor?.Dispose();
        decompressor?.Dispose();
    }
}
