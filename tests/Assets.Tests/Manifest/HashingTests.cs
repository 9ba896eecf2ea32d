/*
 * Compares the MD5, SHA-1 and CRC-32 helpers across strings, byte arrays, files and streams, which
 * must all give the same lowercase hexadecimal text for the same content. A file that can't be
 * read gives an empty digest and a logged error, not an exception.
 */
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Manifest;

public class HashingTests
{
    [Fact]
    public void AllInputTypesReturnSameDigest()
    {
        using var folder = new TempDirectory();
        byte[] abc = "abc"u8.ToArray();
        string file = folder.WriteFile("abc", abc);
        string[] md5 =
        [
            HashUtility.StringMD5("abc"),
            HashUtility.BytesMD5(abc),
            HashUtility.FileMD5(file),
            HashUtility.StreamMD5(StreamAtSecondByte()),
        ];
        string[] sha1 =
        [
            HashUtility.StringSHA1("abc"),
            HashUtility.BytesSHA1(abc),
            HashUtility.FileSHA1(file),
            HashUtility.StreamSHA1(StreamAtSecondByte()),
        ];
        string[] crc =
        [
            HashUtility.StringCRC32("abc"),
            HashUtility.BytesCRC32(abc),
            HashUtility.FileCRC32(file),
            HashUtility.StreamCRC32(StreamAtSecondByte()),
        ];
        Assert.All(md5, digest => Assert.Equal("900150983cd24fb0d6963f7d28e17f72", digest));
        Assert.All(sha1, digest => Assert.Equal("a9993e364706816aba3e25717850c26c9cd0d89d", digest));
        // The CRC-32 of "abc" is 0x352441C2. The text lists its bytes from the lowest to the
        // highest.
        Assert.All(crc, digest => Assert.Equal("c2412435", digest));
        Assert.Equal("d41d8cd98f00b204e9800998ecf8427e", HashUtility.StringMD5(""));
    }

    [Theory]
    [InlineData("/none/such")]
    [InlineData("")]
    public void UnreadableFileHasEmptyDigest(string path)
    {
        using var log = new LogCapture();
        Assert.Equal("", HashUtility.FileMD5(path));
        Assert.Single(log.Errors);
    }

    /// <summary>
    /// Hashing must start at the current position: rewinding would include the "x" and change the
    /// digest.
    /// </summary>
    static MemoryStream StreamAtSecondByte() => new("xabc"u8.ToArray()) { Position = 1 };
}
