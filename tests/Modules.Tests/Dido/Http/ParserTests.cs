/*
 * Tests the incremental HTTP parsers for requests and responses. Parse feeds the input to a parser
 * in chunks of a given size, collects the finished messages through Format and appends the error,
 * so that a case is a pair of input and expected text. The theories run each case as one chunk and
 * again byte by byte, which must give the same result. Further tests cover the output of a message
 * that arrived in chunks, the excerpt meant for the log, and the limits for headers.
 */
using System.Text;
using Modules.Dido.Http;

namespace Modules.Tests.Dido.Http;

public sealed class ParserTests
{
    /// <summary>
    /// Parses input in chunks. Returns the messages as "start line|fields|body", followed by the error, if any.
    /// </summary>
    static string Parse<T>(MessageParser<T> parser, string input, int chunkSize, bool end = false)
        where T : Message
    {
        var result = new StringBuilder();
        // Latin-1 maps each character up to U+00FF to one byte, so cases can contain raw bytes
        // such as \x16. Chunk needs a size of at least 1, so an empty input would throw where its
        // length is the size. Chunks are still fed after an error, which must therefore persist.
        foreach (byte[] chunk in Encoding.Latin1.GetBytes(input).Chunk(chunkSize))
        {
            // Read advances this span past what it has consumed and returns null when it needs
            // more input. One chunk can complete several messages, hence the inner loop.
            ReadOnlySpan<byte> remaining = chunk;
            while (parser.Read(ref remaining) is { } message)
                result.Append(Format(message));
        }
        // The end of the connection completes a response whose body has no stated length. If the
        // message is cut off, End returns null and the parser holds the error.
        if (end && parser.End() is { } finalMessage)
            result.Append(Format(finalMessage));
        // Messages that were finished before the error stay in the result, as in the case with
        // data after Connection: close.
        return parser.Error == ProtoError.OK ? result.ToString() : $"{result}{parser.Error}: {parser.Reason}";
    }

    /// <summary>
    /// The dumped header ends with one line break and lacks the empty line, so a single "|" stands
    /// between the last field and the body.
    /// </summary>
    static string Format(Message message) =>
        message.BaseHeader.Dumps().ToString().Replace("\r\n", "|", StringComparison.Ordinal) + message.Body.Peek() + "\n";

    /// <summary>
    /// In the chunked case, the sizes 3 and 00A (hexadecimal, 10) give a body of 13 characters. The
    /// trailer's X-A is dropped because the header has that field, while X-B is added.
    /// Transfer-Encoding is missing from the result, since the body is already decoded. Repeated
    /// fields are joined with a comma, but cookies with a semicolon.
    /// </summary>
    [Theory]
    // Two requests in one chunk, the first with a body.
    [InlineData(
        "POST /a HTTP/1.1\r\nHOST: h\r\nX-One:  1 \r\nContent-Length: 3\r\n\r\nabcGET /b HTTP/1.1\r\n\r\n",
        "POST /a HTTP/1.1|Host: h|Content-Length: 3|X-One: 1|abc\nGET /b HTTP/1.1|\n"
    )]
    // Chunks with extensions and a trailer, which cannot replace a header field.
    [InlineData(
        "PUT / HTTP/1.1\r\nTransfer-Encoding: gzip, Chunked\r\nX-A: 1\r\n\r\n3;x=\"y\"\r\nabc\r\n00A ;z\r\n0123456789\r\n0\r\nX-A: 2\r\nX-B: 3\r\n\r\n",
        "PUT / HTTP/1.1|X-A: 1|X-B: 3|abc0123456789\n"
    )]
    // Repeated fields are combined to a list.
    [InlineData(
        "GET / HTTP/1.1\r\nAccept: a\r\nCookie: x=1\r\naccept: b\r\nCookie: y=2\r\n\r\n",
        "GET / HTTP/1.1|Accept: a, b|Cookie: x=1; y=2|\n"
    )]
    [InlineData("\r\n\r\nM-SEARCH * HTTP/1.0\r\n\r\n", "M-SEARCH * HTTP/1.0|\n")]
    // Input that other programs could interpret differently or reject.
    [InlineData("\x16\x03\x01\x02", "InvalidMethod: Invalid method encountered")]
    [InlineData("GET\r\n", "InvalidMethod: Expected space after method")]
    [InlineData("GETS / HTTP/1.1\r\n", "InvalidMethod: Invalid method encountered")]
    [InlineData("GET / HTTP/1.1\n\n", "Strict: Missing expected CR before LF")]
    [InlineData("GET /\r\n", "InvalidConstant: Expected HTTP/")]
    [InlineData("GET / ICE/1.0\r\n", "InvalidConstant: Expected HTTP/")]
    [InlineData("GET / HTTP/1.11\r\n", "InvalidVersion: Invalid HTTP version")]
    [InlineData("GET / HTTP/5.6\r\n", "InvalidVersion: Invalid HTTP version")]
    [InlineData("GET /a b HTTP/1.1\r\n", "InvalidUrl: Invalid characters in url")]
    [InlineData("GET / HTTP/1.1\r\nX: 1\nY: 2\r\n\r\n", "Strict: Missing expected CR before LF")]
    [InlineData("GET / HTTP/1.1\r\nX: 1\rY: 2\r\n\r\n", "LfExpected: Missing expected LF after header value")]
    [InlineData("GET / HTTP/1.1\r\nX: 1\r\n Y: 2\r\n\r\n", "InvalidHeaderToken: Unexpected whitespace after header value")]
    [InlineData("GET / HTTP/1.1\r\nX : 1\r\n\r\n", "InvalidHeaderToken: Invalid header token")]
    [InlineData("GET / HTTP/1.1\r\n: 1\r\n\r\n", "InvalidHeaderToken: Invalid header token")]
    [InlineData("GET / HTTP/1.1\r\nX: a\0b\r\n\r\n", "InvalidHeaderToken: Invalid header value char")]
    [InlineData(
        "POST / HTTP/1.1\r\nContent-Length: 5\r\nContent-Length: 6\r\n\r\n",
        "UnexpectedContentLength: Duplicate Content-Length"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nContent-Length: 5\r\nTransfer-Encoding: chunked\r\n\r\n",
        "UnexpectedContentLength: Content-Length can't be present with Transfer-Encoding"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\nContent-Length: 5\r\n\r\n",
        "UnexpectedContentLength: Content-Length can't be present with Transfer-Encoding"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\nTransfer-Encoding: identity\r\n\r\n",
        "InvalidTransferEncoding: Request has invalid `Transfer-Encoding`"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: xchunked\r\n\r\n",
        "InvalidTransferEncoding: Request has invalid `Transfer-Encoding`"
    )]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: +5\r\n\r\n", "InvalidContentLength: Invalid character in Content-Length")]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: 5, 5\r\n\r\n", "InvalidContentLength: Invalid character in Content-Length")]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: \r\n\r\n", "InvalidContentLength: Empty Content-Length")]
    [InlineData(
        "POST / HTTP/1.1\r\nContent-Length: 99999999999999999999\r\n\r\n",
        "InvalidContentLength: Content-Length overflow"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n0x5\r\nhello\r\n",
        "InvalidChunkSize: Invalid character in chunk size"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n5 x\r\nhello\r\n",
        "InvalidChunkSize: Invalid character in chunk size"
    )]
    [InlineData(
        "POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\nffffffffffffffff\r\n",
        "InvalidChunkSize: Invalid character in chunk size"
    )]
    [InlineData("POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nabc\r\n", "Strict: Expected LF after chunk data")]
    [InlineData("POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n2\nab\r\n", "Strict: Missing expected CR before LF")]
    [InlineData(
        "GET / HTTP/1.1\r\nConnection: x, Close\r\n\r\nGET / HTTP/1.1\r\n\r\n",
        "GET / HTTP/1.1|Connection: x, Close|\nClosedConnection: Data after `Connection: close`"
    )]
    public void RequestsAreParsedOrRejectedInAnyChunkSize(string input, string expected)
    {
        Assert.Equal(expected, Parse(new RequestParser(), input, input.Length));
        // Single bytes put a chunk boundary at each position, also within a line break or a chunk
        // size. A new parser is needed, because the first one keeps its state and error.
        Assert.Equal(expected, Parse(new RequestParser(), input, 1));
    }

    /// <summary>
    /// What ends a body depends on the status and the fields. A 204 response has none despite its
    /// Content-Length of 5, so the next message starts right after the header. Without a length, or
    /// with a transfer encoding other than chunked, the body lasts until the end of the connection.
    /// A missing reason is filled in, as for 404.
    /// </summary>
    [Theory]
    [InlineData(
        "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nabHTTP/1.0 404\r\n\r\nx",
        "HTTP/1.1 200 OK|Content-Length: 2|ab\nHTTP/1.0 404 Not Found|x\n"
    )]
    [InlineData(
        "HTTP/1.1 204 No\r\nContent-Length: 5\r\n\r\nHTTP/1.1 299 Odd\r\n\r\nx",
        "HTTP/1.1 204 No|Content-Length: 5|\nHTTP/1.1 299 Odd|x\n"
    )]
    [InlineData("HTTP/1.1 200 OK\r\nTransfer-Encoding: gzip\r\n\r\nabc", "HTTP/1.1 200 OK|abc\n")]
    [InlineData("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nabc", "InvalidEofState: Invalid EOF state")]
    [InlineData("HTP/1.1 200 OK\r\n", "InvalidConstant: Expected HTTP/")]
    [InlineData("HTTP/1.1  200 OK\r\n", "InvalidStatus: Invalid status code")]
    [InlineData("HTTP/1.1 2 OK\r\n", "InvalidStatus: Invalid status code")]
    public void ResponsesAreParsedOrRejectedInAnyChunkSize(string input, string expected)
    {
        Assert.Equal(expected, Parse(new ResponseParser(), input, input.Length, end: true));
        Assert.Equal(expected, Parse(new ResponseParser(), input, 1, end: true));
    }

    /// <summary>
    /// A message that was received in chunks must be forwarded with its length. Otherwise, the next peer would expect chunks in a
    /// body that has none, and read the remainder as another request.
    /// </summary>
    [Fact]
    public void ChunkedMessageIsForwardedWithContentLength()
    {
        // The 5 bytes in the chunk are themselves "0\r\n\r\n", which looks like the end of a
        // chunked body. A peer that expected chunks would stop at the wrong place.
        ReadOnlySpan<byte> input = "PUT / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n5\r\n0\r\n\r\n\r\n0\r\n\r\n"u8;
        Request request = new RequestParser().Read(ref input)!;
        Assert.Equal("PUT / HTTP/1.1\r\nContent-Length: 5\r\n\r\n0\r\n\r\n", request.Dumps().ToString());
    }

    /// <summary>The log must not contain secrets, or lines that a peer has forged.</summary>
    [Theory]
    [InlineData("GET / HTTP/1.1\r\nAuthorization: SECRET\r\nX : SECRET\r\n", "X")]
    [InlineData("GET / HTTP/1.1\r\nAuthorization: SEC\nRET\r\n", "Authorization")]
    [InlineData("GET / HTTP/1.1\r\nCookie: a\r\n SECRET\r\n", "")]
    [InlineData("GET /a?key=SECRET ICE/1.0\r\n", "GET /a")]
    [InlineData("GET /a\x1b[31m\t HTTP/1.1\r\n", @"GET /a\x1b[31m\x09 HTTP/1.1")]
    [InlineData(
        "GETxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx / HTTP/1.1\r\n",
        "GETxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx..."
    )]
    public void LogExcerptHidesSecretsAndControlCharacters(string input, string excerpt)
    {
        var parser = new RequestParser();
        ReadOnlySpan<byte> remaining = Encoding.Latin1.GetBytes(input);
        // Null means that the input yields no request. The excerpt must then show no more than is
        // harmless: the name of the bad field without its value, nothing for a continuation line,
        // and a target without its query. Control characters appear as escapes such as \x1b, and a
        // long line is cut and marked with dots.
        Assert.Null(parser.Read(ref remaining));
        Assert.Equal(excerpt, parser.Excerpt);
    }

    /// <summary>
    /// Neither input contains the empty line that ends a header, so the parser must give up while
    /// it is still collecting. The first has one value of 200,000 characters; the second has 5000
    /// short fields, about 49,000 characters in total. Chunks of 1000 show that the limit applies
    /// across calls to Read.
    /// </summary>
    [Fact]
    public void OversizedHeadersAreRejected()
    {
        string longLine = "GET / HTTP/1.1\r\nX: " + new string('x', 200_000);
        string manyLines = "GET / HTTP/1.1\r\n" + string.Concat(Enumerable.Range(0, 5000).Select(i => $"X-{i}: \r\n"));
        foreach (string input in (string[])[longLine, manyLines])
            Assert.Equal("User: Header overflow", Parse(new RequestParser(), input, 1000));
    }
}
