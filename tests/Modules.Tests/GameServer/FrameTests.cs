/*
 * Tests how messages are packed into frames, at three levels: FrameCodec working on a byte buffer,
 * the Sodium functions compared with known values, and complete connections to a test server. The
 * codec tests share one header value and need no connection. The connection tests first wait for
 * the in event, so that a damaged frame shows up as a closed or lost connection and not as a
 * failed login.
 */
using System.Text;
using GameServer;
using Modules.GameServer.Frames;

namespace Modules.Tests.GameServer;

public class FrameTests
{
    /// <summary>
    /// The last number consists of eight different bytes, so a wrong byte order or field width
    /// shows up in the written frame.
    /// </summary>
    static readonly FrameHeader header = new(0x1000, 1, 2, 0x0102030405060708);

    [Fact]
    public void UnencryptedFrameHasExpectedFormat()
    {
        using var codec = new FrameCodec(null, useCompression: true);
        var output = new ByteBuffer();
        Assert.True(codec.TryWrite(output, header, new byte[20]));
        // The three bytes after A0 hold the length without the first four bytes: a header of 4 + 2
        // + 8 + 8 + 8 = 30 bytes plus a body of 20 gives 50, or 0x32.
        Assert.Equal(
            "A0000032" + "00000000" + "1000" + "0000000000000001" + "0000000000000002" + "0102030405060708" + new string('0', 40),
            Convert.ToHexString(output.Unread)
        );

        // Every incomplete prefix, from 0 to 53 bytes, must return 0, which tells the caller to
        // wait for more data.
        byte[] frame = output.Unread.ToArray();
        for (int length = 0; length < frame.Length; length++)
            Assert.Equal(0, codec.Read(frame.AsSpan(0, length), out _, out _));
        // Without encryption, the flags have no meaning.
        frame[0] = 0xA3;
        Assert.Equal(frame.Length, codec.Read(frame, out ServerFrame parsedFrame, out FrameError error));
        Assert.Equal((header, 20, FrameError.None), (parsedFrame.Header, parsedFrame.Body.Length, error));
    }

    /// <summary>
    /// The length field of a frame cannot represent a longer message, and an incomplete frame would corrupt the stream.
    /// </summary>
    [Fact]
    public void OversizedMessageIsNotSent()
    {
        using var codec = new FrameCodec(null, useCompression: false);
        var output = new ByteBuffer();
        // With the 30 header bytes, this body gives a length of 0x1000000, one more than three
        // bytes can hold. The body used below is one byte shorter and fits exactly.
        Assert.False(codec.TryWrite(output, header, new byte[0xFFFFFF - 29]));
        // A refused message must leave nothing in the buffer, not even a header.
        Assert.True(output.IsEmpty);
        Assert.True(codec.TryWrite(output, header, new byte[0xFFFFFF - 30]));
    }

    /// <summary>The expected keys and the message were created with libsodium from another programming language.</summary>
    [Fact]
    public void KeysAndMessagesMatchLibsodium()
    {
        byte[] receive = new byte[32];
        byte[] send = new byte[32];
        Assert.True(
            Sodium.TryDeriveKeys(
                receive,
                send,
                Convert.FromHexString("8F40C5ADB68F25624AE5B214EA767A6EC94D829D3D7B5E1AD1BA6F3E2138285F"),
                [.. Enumerable.Range(0, 32).Select(i => (byte)i)],
                Convert.FromHexString("358072D6365880D1AEEA329ADF9121383851ED21A28E3B75E965D0D2CD166254")
            )
        );
        Assert.Equal("09FCADB630F490A255A9461619A3A32586C5EC11BE9A584832DE0AAD99099E02", Convert.ToHexString(receive));
        Assert.Equal("A1C994D365E824F318DE66626A225B70A6F3BE5B0FEBE8638882FD8A20D0BF0C", Convert.ToHexString(send));

        byte[] streamHeader = Convert.FromHexString("69BEE12CC2CA7805E9E342FA4D5DE215E9E962794B2D4494");
        byte[] message = Convert.FromHexString("DFB1791163B993700EC7E32884FC0960572D9693C93D");
        // The message has 22 bytes: 5 of text and the 17 that libsodium's secret stream adds to
        // each message.
        byte[] decrypted = new byte[5];
        Assert.True(Sodium.TryStartDecryption(out Sodium.StreamState state, streamHeader, receive));
        Assert.True(Sodium.TryDecrypt(ref state, decrypted, message));
        Assert.Equal("hello"u8, decrypted);
        Assert.False(Sodium.TryDecrypt(ref state, decrypted, message)); // a repeated message is rejected
    }

    /// <summary>Tests that messages are compressed only if they are long and the connection is encrypted.</summary>
    [Theory]
    [InlineData(true, true, 10240, 0xA1)]
    [InlineData(true, true, 10241, 0xA3)]
    [InlineData(true, false, 10241, 0xA1)]
    [InlineData(false, true, 10241, 0xA0)]
    public void MessagesAreEncryptedAndCompressedAsConfigured(bool crypto, bool compression, int length, byte frameType)
    {
        using var connection = new TestConnection(options => (options.UseCrypto, options.UseCompression) = (crypto, compression));
        connection.ExpectEvents("in");
        // The header's 30 bytes count towards the limit: a body of 10210 bytes gives 10240 and
        // stays uncompressed, while one more byte is compressed. The joined numbers have 10890
        // digits, enough for both lengths.
        byte[] body = Encoding.ASCII.GetBytes(string.Concat(Enumerable.Range(0, 3000)))[..(length - 30)];
        connection.Context.Send(3, 4, body);
        Assert.True(connection.RunUntil(() => connection.Player.ReceivedMessages[^1].Id == 0x1000));
        Message message = connection.Player.ReceivedMessages[^1];
        Assert.Equal(
            (frameType, 3UL, 4UL, connection.Player.SessionId),
            (connection.Player.LastFrameType, message.Tag1, message.Tag2, message.SessionId)
        );
        Assert.Equal(body, message.Body);

        // The server compresses its messages, too.
        connection.Player.Send(0x1001, body);
        // The packet must equal the original body, so decompression is tested in the client as
        // well.
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 1));
        Assert.Equal(body, connection.Packets[0]);
    }

    [Theory]
    [InlineData("no frame")]
    [InlineData("too short")]
    [InlineData("falsely marked as encrypted")]
    [InlineData("too short for encryption")]
    [InlineData("falsely marked as compressed")]
    [InlineData("unknown size")]
    [InlineData("larger than declared")]
    [InlineData("decompression bomb")]
    public void InvalidFrameClosesConnection(string fault)
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        Player server = connection.Player;
        // A zstd header, the declared size, and one block of a repeated byte.
        byte[] CreateCompressed(params byte[] size) => server.Encrypt([0x28, 0xB5, 0x2F, 0xFD, .. size, 0x03, 0x40, 0x00, 0x41]);
        // The count starts after the login, so the limit at the end covers just the handling of
        // the faulty frame.
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        switch (fault)
        {
            case "no frame":
                server.SendRaw([0xB0, 0, 0, 0]);
                break;
            // The body is one byte shorter than the 30-byte header.
            case "too short":
                server.SendFrame(0xA0, new byte[29]);
                break;
            case "falsely marked as encrypted":
                server.SendFrame(0xA1, new byte[60]);
                break;
            // Encryption adds 17 bytes, so 16 bytes cannot even hold an empty message.
            case "too short for encryption":
                server.SendFrame(0xA1, new byte[16]);
                break;
            // Decryption succeeds here, so the fault is found only when the zero bytes are
            // decompressed.
            case "falsely marked as compressed":
                server.SendFrame(0xA3, server.Encrypt(new byte[60]));
                break;
            case "unknown size":
                server.SendFrame(0xA3, CreateCompressed(0x00, 0x58));
                break;
            case "larger than declared":
                server.SendFrame(0xA3, CreateCompressed(0x20, 0x01));
                break;
            // The allocation limit below matters most here: memory must not be reserved just
            // because a frame declares a huge size.
            case "decompression bomb":
                server.SendFrame(0xA3, CreateCompressed(0xE0, 0, 0, 0, 0, 1, 0, 0, 0));
                break;
        }
        // Each fault ends the connection for good with closed 0, rather than with a loss that
        // would start a reconnect.
        connection.ExpectEvents("in", "closed 0");
        Assert.True(GC.GetAllocatedBytesForCurrentThread() - initialBytes < 10_000_000);
    }

    /// <summary>
    /// A frame with a wrong length absorbs all data that follows, until the missing heartbeats reveal the error.
    /// </summary>
    [Fact]
    public void IncompleteFrameLosesConnection()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        // The frame announces 0xFFFFFF bytes but none follow, so the client keeps waiting and
        // takes the server's later heartbeat replies for its content.
        connection.Player.SendRaw([0xA1, 0xFF, 0xFF, 0xFF]);
        // The loop stops at the first event after in, before a reconnect can add more, and gives
        // up after twelve seconds.
        for (int second = 0; second < 12 && connection.Events.Count == 1; second++)
        {
            connection.Clock.Advance(1);
            connection.RunUntil(() => false, seconds: 0.01);
        }
        Assert.Equal(["in", "lost"], connection.Events);
    }
}
