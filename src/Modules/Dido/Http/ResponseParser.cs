using System.Text;
using Engine;

namespace Modules.Dido.Http;

/// <summary>Parses HTTP responses.</summary>
sealed class ResponseParser : MessageParser<Response>
{
    /// <summary>Gets or sets whether the next response answers a HEAD request and therefore has no body.</summary>
    public bool ForHead { get; set; }

    private protected override Response? ReadStartLine(ReadOnlySpan<byte> line)
    {
        int space = line.IndexOf((byte)' ');
        if (!ReadVersion(space < 0 ? line : line[..space], out var version))
            return null;
        var rest = space < 0 ? [] : line[(space + 1)..];
        if (rest.Length < 3 || rest[..3].ContainsAnyExceptInRange((byte)'0', (byte)'9') || (rest.Length > 3 && rest[3] != ' '))
            return Fail(ProtoError.InvalidStatus, "Invalid status code");
        int code = 100 * (rest[0] - '0') + 10 * (rest[1] - '0') + rest[2] - '0';
        var header = new ResponseHeader((Status)code) { Version = version };
        if (rest.Length > 4 && !rest.ContainsAnyInRange((byte)0, (byte)31))
            header.Reason = Encoding.UTF8.GetString(rest[4..]);
        return new(header);
    }

    private protected override void CheckBeginning(ReadOnlySpan<byte> line)
    {
        line = line.TrimEnd((byte)'\r');
        if (!line[..Math.Min(line.Length, 5)].SequenceEqual("HTTP/"u8[..Math.Min(line.Length, 5)]))
            Fail(ProtoError.InvalidConstant, "Expected HTTP/");
    }

    private protected override bool HasNoBody(Response response) => ForHead || !response.Header.AllowsBody;

    private protected override Limit BodyLimit => Limits.WebAnswer;

    private protected override BodyKind BodyWithoutLength(Response response, bool codingGiven) => BodyKind.UntilEnd;
}
