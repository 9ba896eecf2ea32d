using System.Buffers.Binary;
using System.Security.Cryptography;
using Microsoft.Win32.SafeHandles;

namespace TamberEngine.Native;

/// <summary>
/// Enciphers a secured file byte by byte, so that it can be read and written at any position: AES in counter mode, the key
/// made of the seed, the counter starting at the random bytes that open the file. It keeps files from being read or edited
/// casually; it does not show whether one was changed.
/// </summary>
sealed class SecuredBytes
{
    public const int HeaderLength = 16;

    readonly byte[] key;
    readonly UInt128 firstCounter;

    SecuredBytes(int seed, ReadOnlySpan<byte> header)
    {
        Span<byte> seedBytes = stackalloc byte[4];
        BinaryPrimitives.WriteInt32LittleEndian(seedBytes, seed);
        key = SHA256.HashData(seedBytes);
        firstCounter = BinaryPrimitives.ReadUInt128BigEndian(header);
    }

    /// <summary>The cipher of an open file. An empty file gets its head here.</summary>
    public static SecuredBytes Of(SafeFileHandle file, int? seed)
    {
        if (seed is null)
            throw new InvalidOperationException("Secured files need the setting \"files.seed\".");
        Span<byte> header = stackalloc byte[HeaderLength];
        if (RandomAccess.GetLength(file) == 0)
        {
            RandomNumberGenerator.Fill(header);
            RandomAccess.Write(file, header, 0);
        }
        else if (RandomAccess.Read(file, header, 0) < HeaderLength)
            throw new InvalidDataException("The file is too short to be a secured one.");
        return new(seed.Value, header);
    }

    /// <summary>Enciphers or deciphers, which is the same, the bytes that lie at a position.</summary>
    public void Apply(long position, Span<byte> bytes)
    {
        if (bytes.IsEmpty)
            return;
        int skipped = (int)(position % 16);
        byte[] pad = new byte[(skipped + bytes.Length + 15) / 16 * 16];
        UInt128 counter = firstCounter + (UInt128)(position / 16);
        for (int i = 0; i < pad.Length; i += 16)
            BinaryPrimitives.WriteUInt128BigEndian(pad.AsSpan(i), counter++);
        using var aes = Aes.Create();
        aes.Key = key;
        aes.EncryptEcb(pad, pad, PaddingMode.None);
        for (int i = 0; i < bytes.Length; i++)
            bytes[i] ^= pad[skipped + i];
    }
}
