/*
 * Checks FSNIStream on real files: positioned reads and writes, appending, the error for a missing
 * file, and the encrypted format. Streams are closed before the files are read back by other
 * means, so the checks see what reached the disk. The encrypted cases depend on the static seed
 * that the constructor sets before each test.
 */
using System.Text;
using TamberEngine.Native;
using Tests;

namespace Assets.Tests.Streams;

public class FSNIStreamTests
{
    public FSNIStreamTests() => FileStreamNI.Seed = 48271593;

    [Theory]
    [InlineData(Mode.Overlap)]
    [InlineData(Mode.Overlap | Mode.Security)]
    public void StreamReadsAndWritesAtAnyPosition(Mode mode)
    {
        using var folder = new TempDirectory();
        byte[] content = TestData.Bytes(100_000, 1);
        using (var stream = new FSNIStream(folder["file"], mode))
        {
            Assert.True(stream.CanRead && stream.CanWrite && stream.CanSeek);
            Assert.Equal(content.Length, stream.Write(content, content.Length));
            // The offset is negative: 70,007 - 100,000 = -29,993 from the end, which is position
            // 70,007.
            Assert.Equal(70_007, stream.SeekFromEnd(70_007 - content.Length));
            // The array is changed in the same way as the file, so it remains the expected content
            // for the second stream.
            content.AsSpan(0, 50).CopyTo(content.AsSpan(70_007));
            Assert.Equal(50, stream.WriteOffSet(content, 0, 50));
        }
        using (var stream = new FSNIStream(folder["file"], mode))
        {
            Assert.Equal(content.Length, stream.Length);
            Assert.Equal(content, stream.ReadAll(0, content.Length));
            Assert.Equal(33, stream.Seek(33, 0));
            // The read starts at the current position 33, so the 0 is not a position in the file.
            // It ends at 1033, and 10 more give 1043.
            Assert.Equal(content[33..1033], stream.ReadAll(0, 1000));
            Assert.Equal(1043, stream.SeekFromCurrent(10));
            stream.SetReadBuffSize(20);
            Assert.Equal(10, stream.Read(5, 10));
            // This overload fills the stream's own buffer from index 5, so the buffer must hold at
            // least 15 bytes.
            Assert.Equal(content[1043..1053], stream._readBuff[5..15]);
            stream.SeekFromEnd(-3);
            // Only 3 bytes remain, so the read returns fewer than the 10 requested.
            Assert.Equal(3, stream.Read(new byte[10], 0, 10));
        }
        bool isUnencrypted = File.ReadAllBytes(folder["file"]).AsSpan(0, 100).SequenceEqual(content.AsSpan(0, 100));
        Assert.Equal(mode == Mode.Overlap, isUnencrypted);
    }

    [Fact]
    public void AppendKeepsExistingContent()
    {
        using var folder = new TempDirectory();
        folder.WriteFile("source", "56789"u8);
        using (var stream = FSNIStream.OpenFileAppend(folder.WriteFile("file", "1234"u8)))
        {
            // The buffer is smaller than the 5 bytes of the source, so the copy needs several
            // rounds, the last one incomplete.
            stream.SetWriteBuffSize(2);
            Assert.True(stream.AppendFromFile(folder["source"], 0));
            Assert.False(stream.AppendFromFile(folder["missing"], 0));
        }
        Assert.Equal("123456789", File.ReadAllText(folder["file"]));
    }

    [Fact]
    public void MissingFileIsNamedInError()
    {
        IOException error = Assert.Throws<IOException>(() => FSNIStream.OpenFileRead("/none/such"));
        Assert.Equal(
            "[TamberEngine]: the file /none/such cannot be open! It might not exists or path is not correct.",
            error.Message
        );
    }

    /// <summary>
    /// Players keep files that earlier versions encrypted. If this test fails, the client can no longer read them: undo the
    /// change, or also read the old format. Do not adapt the expected text.
    /// </summary>
    [Fact]
    public void EncryptedFileOfEarlierVersionIsReadable()
    {
        using var folder = new TempDirectory();
        folder.WriteFile("file", Convert.FromHexString("000102030405060708090A0B0C0D0E0F" + "6BA8FD0F"));
        using var stream = new FSNIStream(folder["file"], Mode.Read | Mode.Security);
        // The file has 20 bytes but yields 4 characters, so the first 16 must not be returned as
        // content.
        Assert.Equal("kept", Encoding.ASCII.GetString(stream.ReadAll(0, (int)stream.Length)));
    }
}
