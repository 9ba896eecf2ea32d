using System.Buffers.Binary;
using System.Security.Cryptography;
using Microsoft.Win32.SafeHandles;

namespace TamberEngine.Native;

/// <summary>
/// Encrypts the content of a secured file, so that it can be read and written at any position. It uses AES in counter mode. The
/// key is derived from the seed, and the counter starts at the random bytes in the header of the file. The encryption prevents
/// casual reading and editing, but does not detect changes.
/// </summary>
sealed class FileCipher
{
    public const int HeaderLength = 16;

    readonly byte[] key;
    readonly UInt128 firstCounter;

    FileCipher(int seed, ReadOnlySpan<byte> header)
    {
        Span<byte> seedBytes = stackalloc byte[4];
        BinaryPrimitives.WriteInt32LittleEndian(seedBytes, seed);
        key = SHA256.HashData(seedBytes);
        firstCounter = BinaryPrimitives.ReadUInt128BigEndian(header);
    }

    /// <summary>Returns the cipher for an open file. Writes the header if the file is empty.</summary>
    public static FileCipher Open(SafeFileHandle file, int? seed)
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

    /// <summary>Encrypts or decrypts the bytes at a position. Both are the same operation.</summary>
    public void Apply(long position, Span<byte> bytes)
    {
        if (bytes.IsEmpty)
            return;
        int blockOffset = (int)(position % 16);
        byte[] keyStream = new byte[(blockOffset + bytes.Length + 15) / 16 * 16];
        UInt128 counter = firstCounter + (UInt128)(position / 16);
        for (int i = 0; i < keyStream.Length; i += 16)
            BinaryPrimitives.WriteUInt128BigEndian(keyStream.AsSpan(i), counter++);
        using var aes = Aes.Create();
        aes.Key = key;
        aes.EncryptEcb(keyStream, keyStream, PaddingMode.None);
        for (int i = 0; i < bytes.Length; i++)
            bytes[i] ^= keyStream[blockOffset + i];
    }
}
