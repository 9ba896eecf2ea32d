/*
 * Supplies the response-specific steps of the message parser. The HEAD flag must be right before
 * the empty line after the fields is parsed, because that is when the base class asks whether a
 * body follows.
 */
using System.Text;
using Engine;

namespace Modules.Dido.Http;

sealed class ResponseParser : MessageParser<Response>
{
    /// <summary>Gets or sets whether the next response answers a HEAD request and therefore has no body.</summary>
    public bool IsHeadResponse { get; set; }

    private protected override Response? ReadStartLine(ReadOnlySpan<byte> line)
    {
        int space = line.IndexOf((byte)' ');
        if (!ReadVersion(space < 0 ? line : line[..space], out var version))
            return null;
        // Without a space the text is empty, so a bare "HTTP/1.1" fails the status check below.
        var statusText = space < 0 ? [] : line[(space + 1)..];
        // Exactly three digits must be followed by a space or the end: "200" and "200 OK" pass,
        // "2000" does not.
        if (
            statusText.Length < 3
            || statusText[..3].ContainsAnyExceptInRange((byte)'0', (byte)'9')
            || (statusText.Length > 3 && statusText[3] != ' ')
        )
            return Fail(ProtoError.InvalidStatus, "Invalid status code");
        int code = 100 * (statusText[0] - '0') + 10 * (statusText[1] - '0') + statusText[2] - '0';
        var header = new ResponseHeader((Status)code) { Version = version };
        // A reason with control characters is dropped without rejecting the response.
        if (statusText.Length > 4 && !statusText.ContainsAnyInRange((byte)0, (byte)31))
            header.Reason = Encoding.UTF8.GetString(statusText[4..]);
        return new(header);
    }

    private protected override void CheckPartialStartLine(ReadOnlySpan<byte> line)
    {
        line = line.TrimEnd((byte)'\r');
        // Compares only the bytes received so far, at most five: "HTT" passes, "HTX" fails.
        if (!line[..Math.Min(line.Length, 5)].SequenceEqual("HTTP/"u8[..Math.Min(line.Length, 5)]))
            Fail(ProtoError.InvalidConstant, "Expected HTTP/");
    }

    private protected override bool HasNoBody(Response response) => IsHeadResponse || !response.Header.AllowsBody;

    private protected override Limit BodyLimit => Limits.WebResponse;

    /// <summary>
    /// Without a length or chunks, the body lasts until the connection ends, so the message is
    /// completed only by the call that reports this end.
    /// </summary>
    private protected override BodyKind GetUnspecifiedBodyKind(Response response, bool hasTransferCoding) => BodyKind.UntilEnd;
}
