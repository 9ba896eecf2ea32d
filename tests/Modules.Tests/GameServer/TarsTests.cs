/*
 * Checks the wire format in both directions: Requests, GamePackets, Credentials and TarsWriter
 * must produce given hex strings, and Envelope, LoginResponse, ZKQueueInfoNotify and TarsReader
 * must read them back. Writer tests end in AssertBytes or a hex comparison; response tests go
 * through OpenEnvelope, which checks the result code and hands the payload to a parser. A reader
 * reports bad input through IsBroken, so the tests query that flag after reading. The last tests
 * feed it unknown, truncated, invalid and deeply nested data.
 */
using Modules.GameServer.Protocol;
using Modules.GameServer.Tars;

namespace Modules.Tests.GameServer;

/// <summary>
/// Compares messages with the bytes that the protocol's own library writes. Servers depend on these bytes: if one of the tests
/// fails, the code is wrong, not the expected bytes.
/// </summary>
public class TarsTests
{
    /// <summary>
    /// The session ID has its top bit set, and the wire carries it as a signed number: -1002 fits
    /// into two bytes, FC16, where an unsigned 64-bit value would need eight.
    /// </summary>
    static readonly Session session = new(1001, unchecked((ulong)-1002), "tick"u8.ToArray());

    [Fact]
    public void RequestsHaveExpectedBytes()
    {
        var requests = new Requests();
        // A field starts with a byte that holds the tag in the high half and the type in the low
        // half. Here 0D is tag 0 with type 13, a byte list; 00 is its element type and 0020 its
        // length, 32. The final 1C is tag 1 with the value zero, which has a type of its own and
        // no data.
        AssertBytes(
            requests.ZKClientLoginReq(new CodeCredentials("code-1", ""), 77),
            "0D00002000071D00000A0606636F64652D3116002A0C1C2C3C0B3A06000B4A06000B504D1C"
        );
        AssertBytes(requests.ZKClientRelayLoginReq(session), "0D00000C0103E911FC1626047469636B1C");
        AssertBytes(requests.ZKClientLogoutReq(), "0D000C1C");
        AssertBytes(requests.ZKHeartbeatReq(1700000000123, 35), "0D00000B130000018BCFE5687B20231C");
        AssertBytes(requests.ZKQueueInfoReq(session, 300), "0D0000090103E911FC1621012C1C");
        AssertBytes(
            requests.ZKReportStatistics(false, 12, 34, 200, 246, "log-1"u8),
            "0D0000120C100C20223100C84100F656056C6F672D311C"
        );
        var packets = new GamePackets();
        // ulong.MaxValue is written as -1 and takes the single byte FF, while 70000 needs four
        // bytes, 00011170.
        AssertBytes(
            packets.EntityMsg(5, new(1, 70000), new(2, ulong.MaxValue), 9, "Walk"u8, [1, 2, 3], [4]),
            "00641D00002800051A000112000111700B2A000210FF0B3A060457616C6B10090B4C5D0000030102036D00000104"
        );
        // 128 exceeds a signed byte, so it takes two bytes, 0080.
        AssertBytes(packets.EntityMsgResponse(128, [9, 8]), "00661D0000090100801D0000020908");
    }

    static void AssertBytes(ReadOnlySpan<byte> actual, string expected) => Assert.Equal(expected, Convert.ToHexString(actual));

    [Fact]
    public void EachLoginMethodHasItsStructure()
    {
        // The code tells the server how to interpret the fields, so both must match. Access tokens
        // start at tag 1 after an empty text at tag 0, and customized data keeps the byte FF
        // although it is not valid UTF-8.
        foreach (
            var (credentials, code, expected) in new (Credentials, int, string)[]
            {
                (new FakeOpenIdCredentials("a"), 0, "060161"),
                (new GuestCredentials("b"), 1, "060162"),
                (new CodeCredentials("c", "d"), 7, "060163160164"),
                (new AccessTokenCredentials("e", "f"), 8, "0600160165260166"),
                (new PassportCredentials("g", "h"), 9, "060167160168"),
                (new CustomizedCredentials([0x69, 0xFF]), 10, "060269FF"),
            }
        )
        {
            var fields = new TarsWriter();
            credentials.Write(fields);
            Assert.Null(credentials.GetValidationError());
            Assert.Equal((code, expected), (credentials.Code, Convert.ToHexString(fields.WrittenData)));
        }
    }

    [Fact]
    public void NumbersAndTextUseShortestEncoding()
    {
        var writer = new TarsWriter();
        long[] numbers = [0, 1, -1, 127, 128, -128, -129, 32767, 32768, -32768, -32769, int.MaxValue];
        // The values lie on both sides of the signed one-byte and two-byte limits: 127 takes one
        // byte, 128 two and 32768 four. The index serves as the tag, which stays below 15 and so
        // fits into the header byte.
        for (int tag = 0; tag < numbers.Length; tag++)
            writer.WriteInteger(tag, numbers[tag]);
        AssertBytes(writer.WrittenData, "0C100120FF307F410080508061FF7F717FFF8200008000918000A2FFFF7FFFB27FFFFFFF");
        var reader = new TarsReader(writer.WrittenData);
        for (int tag = 0; tag < numbers.Length; tag++)
            Assert.Equal(numbers[tag], reader.ReadInt64(tag));
        Assert.False(reader.IsBroken);

        // Text longer than 255 bytes cannot use the one-byte length, so the header changes from 06
        // to 07 and four length bytes follow: 300 is 0000012C.
        writer.Reset().WriteText(0, new string('x', 300));
        Assert.Equal("070000012C7878", Convert.ToHexString(writer.WrittenData[..7]));
        Assert.Equal(300, new TarsReader(writer.WrittenData).ReadText(0).Length);
    }

    [Fact]
    public void ResponsesAreParsed()
    {
        var completeResponse = LoginResponse.ReadZKClientLoginRsp(
            OpenEnvelope("0D0000290A0103E911FC1626047469636B3C4D000C0B16056C6F672D31260030074301020304050607005123281C", 0)
        );
        Assert.False(completeResponse.IsBroken);
        Assert.Equal((1001UL, unchecked((ulong)-1002)), (completeResponse.Session!.UserId, completeResponse.Session.SessionId));
        Assert.Equal("tick"u8, completeResponse.Session.Ticket);
        Assert.Equal("log-1"u8, completeResponse.LogId);
        Assert.Equal(
            (7, 0x0102030405060700, 9000),
            (completeResponse.QueuePosition, completeResponse.ConnectionId, completeResponse.UdpPort)
        );

        // Only the session is present here. Absent optional fields must give zero without marking
        // the response as broken.
        var minimalResponse = LoginResponse.ReadZKClientLoginRsp(
            OpenEnvelope("0D0000120A0103E911FC1626047469636B3C4D000C0B1C", 0)
        );
        Assert.Equal((false, 0, 0L), (minimalResponse.IsBroken, minimalResponse.QueuePosition, minimalResponse.ConnectionId));
        OpenEnvelope("0D0000160A0103E911FC1626047469636B3C4D000C0B26026E6F1003", 3);

        // The relay response has the connection ID and port at tags 3 and 4, not at 4 and 5 as in
        // the login response, so the two need separate parsing.
        var relay = LoginResponse.ReadZKClientRelayLoginRsp(OpenEnvelope("0D00000E0C16056C6F672D322C30054123281C", 0));
        Assert.Equal((false, 5L, 9000), (relay.IsBroken, relay.ConnectionId, relay.UdpPort));

        var queue = new ZKQueueInfoNotify(OpenEnvelope("0D00000E01012C13000000012A05F20020011C", 0));
        Assert.Equal((false, 300, 5_000_000_000, true), (queue.IsBroken, queue.Position, queue.Value, queue.IsReady));
    }

    static TarsReader OpenEnvelope(string envelope, int code)
    {
        var parsedEnvelope = new Envelope(Convert.FromHexString(envelope));
        Assert.Equal(code, parsedEnvelope.Code);
        return parsedEnvelope.Payload;
    }

    /// <summary>A newer server may send fields of any type that this client does not know.</summary>
    [Fact]
    public void UnknownFieldsOfEveryTypeAreSkipped()
    {
        // 256 characters are the shortest text that needs the four-byte length.
        string text = string.Concat(Enumerable.Repeat("79", 256));
        byte[] data = Convert.FromHexString(
            $"0001143FC000002540040000000000003601734700000100{text}5800010601611001690002000101012C7A0103E911FC1626047469636B3C4D000C0B8D00000201029300038D7EA4C68000F0142A"
        );
        // Field 20 comes last, so the reader has to skip every field before it. Tags from 15 on do
        // not fit into the header: F0 announces a tag byte, 14 is tag 20 and 2A is the value 42.
        var reader = new TarsReader(data);
        Assert.Equal((42, false), (reader.ReadInt32(20), reader.IsBroken));
        // The value of field 20 is the last byte, so any shorter prefix, even an empty one, lacks
        // it and must break the reader instead of throwing.
        for (int length = 0; length < data.Length; length++)
        {
            var truncatedReader = new TarsReader(data.AsSpan(0, length));
            truncatedReader.ReadInt32(20);
            Assert.True(truncatedReader.IsBroken);
        }
    }

    [Theory]
    [InlineData("160161", "a required field is missing")]
    [InlineData("0D00017FFF01", "the length exceeds the data")]
    [InlineData("0D0002FFFFFFFF", "a negative length")]
    [InlineData("0D0100000101", "the list has another element type")]
    [InlineData("060161", "text instead of bytes")]
    public void InvalidDataMarksReaderAsBroken(string data, string reason)
    {
        var reader = new TarsReader(Convert.FromHexString(data));
        Assert.True(reader.ReadBytes(0).IsEmpty);
        Assert.True(reader.IsBroken, reason);
    }

    /// <summary>A million nested structures, or lists that declare billions of items, must not crash the process.</summary>
    [Theory]
    [InlineData(0x0A)]
    [InlineData(0x09)]
    [InlineData(0x08)]
    public void ExcessiveNestingIsRejected(byte typeByte)
    {
        // 0A opens a structure with one byte. Lists and maps take six: the type, then a four-byte
        // count of 2147483647, whose first item is the next list or map. A million is no multiple
        // of six, so the last group is cut to four bytes.
        byte[] data = new byte[1_000_000];
        for (int i = 0; i < data.Length; i += 6)
            (
                typeByte == 0x0A
                    ? [typeByte, typeByte, typeByte, typeByte, typeByte, typeByte]
                    : (byte[])[typeByte, 2, 0x7F, 0xFF, 0xFF, 0xFF]
            )
                .AsSpan(0, Math.Min(6, data.Length - i))
                .CopyTo(data.AsSpan(i));
        var reader = new TarsReader(data);
        // The data has only tag 0 at the top level, so looking for tag 9 forces the reader to skip
        // the whole nest.
        reader.ReadInt32(9);
        Assert.True(reader.IsBroken);
    }
}
