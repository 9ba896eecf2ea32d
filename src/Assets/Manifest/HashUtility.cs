/*
 * Offers SHA-1, MD5 and CRC-32 for text, files, streams and byte arrays. Text is encoded as UTF-8
 * and passed to the method for bytes, while a file is opened by HashFile and passed to the method
 * for streams. The built-in paths all end in ToHexString, so the results have the same format.
 * Each public method asks HotFix.Replaces first, so replacing a method for streams or bytes also
 * affects the methods that delegate to it.
 */
using System.IO.Hashing;
using System.Security.Cryptography;
using System.Text;
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Calculates the hashes that downloads, stores and scripts compare with those in the manifest. Each byte is written as two
/// lowercase hexadecimal digits. CRC-32 values start with the lowest byte. For a file that cannot be read, the result is an empty
/// string.
/// </summary>
[ScriptApi]
public static class HashUtility
{
    public static string StringSHA1(string text)
    {
        if (HotFix.Replaces(855, out string result, text))
            return result;
        return BytesSHA1(Encoding.UTF8.GetBytes(text));
    }

    public static string FileSHA1(string path)
    {
        if (HotFix.Replaces(856, out string result, path))
            return result;
        return HashFile(path, StreamSHA1);
    }

    public static string StreamSHA1(Stream stream)
    {
        if (HotFix.Replaces(857, out string result, stream))
            return result;
        // Hashing starts at the current position of the stream, not at its beginning, and reads to
        // the end. The caller keeps ownership of the stream and must rewind it before hashing it
        // again.
        return ToHexString(SHA1.HashData(stream));
    }

    public static string BytesSHA1(byte[] bytes)
    {
        if (HotFix.Replaces(858, out string result, bytes))
            return result;
        return ToHexString(SHA1.HashData(bytes));
    }

    public static string StringMD5(string text)
    {
        if (HotFix.Replaces(859, out string result, text))
            return result;
        return BytesMD5(Encoding.UTF8.GetBytes(text));
    }

    public static string FileMD5(string path)
    {
        if (HotFix.Replaces(860, out string result, path))
            return result;
        return HashFile(path, StreamMD5);
    }

    public static string StreamMD5(Stream stream)
    {
        if (HotFix.Replaces(861, out string result, stream))
            return result;
        return ToHexString(MD5.HashData(stream));
    }

    public static string BytesMD5(byte[] bytes)
    {
        if (HotFix.Replaces(862, out string result, bytes))
            return result;
        return ToHexString(MD5.HashData(bytes));
    }

    public static string StringCRC32(string text)
    {
        if (HotFix.Replaces(863, out string result, text))
            return result;
        return BytesCRC32(Encoding.UTF8.GetBytes(text));
    }

    public static string FileCRC32(string path)
    {
        if (HotFix.Replaces(864, out string result, path))
            return result;
        return HashFile(path, StreamCRC32);
    }

    public static string StreamCRC32(Stream stream)
    {
        if (HotFix.Replaces(865, out string result, stream))
            return result;
        return ToHexString(ComputeCrc32(stream));
    }

    public static string BytesCRC32(byte[] bytes)
    {
        if (HotFix.Replaces(866, out string result, bytes))
            return result;
        return ToHexString(Crc32.Hash(bytes));
    }

    static string ToHexString(byte[] digest)
    {
        if (HotFix.Replaces(854, out string result, digest))
            return result;
        // Leading zeros are kept, for example the bytes 10 and 255 become "0aff". The length is
        // thus fixed: 40 digits for SHA-1, 32 for MD5 and 8 for CRC-32. The case matters because
        // PatchManifest compares hashes with ==.
        return Convert.ToHexStringLower(digest);
    }

    static byte[] ComputeCrc32(Stream stream)
    {
        var crc = new Crc32();
        crc.Append(stream);
        // The four bytes come lowest first. The text "123456789" has the CRC 0xCBF43926, which is
        // therefore written as "2639f4cb".
        return crc.GetCurrentHash();
    }

    internal static string HashFile(string path, Func<Stream, string> hashFunction)
    {
        try
        {
            using FileStream file = File.OpenRead(path);
            // The hash is calculated inside the try block, so an error while reading is handled
            // like a failure to open, and the file is closed in either case.
            return hashFunction(file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException)
        {
            // A missing file or folder is an IOException, and a null or empty path is an
            // ArgumentException. Other exceptions reach the caller. Callers must treat the empty
            // result as a failure, not as a hash.
            Debug.LogError($"Cannot calculate the hash of {path}: {e.Message}");
            return "";
        }
    }
}
