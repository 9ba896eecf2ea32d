using System.Text;
using Engine;

namespace Modules.Dido.Http;

/// <summary>Parses HTTP requests.</summary>
sealed class RequestParser : MessageParser<Request>
{
    private protected override Request? ReadStartLine(ReadOnlySpan<byte> line)
    {
        int first = line.IndexOf((byte)' ');
        int last = line.LastIndexOf((byte)' ');
        Verb method = Verbs.Find(first < 0 ? line : line[..first]);
        if (method == Verb.Unknown)
            return Fail(ProtoError.InvalidMethod, "Invalid method encountered");
        if (first < 0)
            return Fail(ProtoError.InvalidMethod, "Expected space after method");
        if (first == last)
            return Fail(ProtoError.InvalidConstant, "Expected HTTP/");
        var target = line[(first + 1)..last];
        if (target.IsEmpty || target.ContainsAnyInRange((byte)0, (byte)' ') || target.Contains((byte)127))
            return Fail(ProtoError.InvalidUrl, "Invalid characters in url");
        if (!ReadVersion(line[(last + 1)..], out var version))
            return null;
        return new(new(method, Encoding.UTF8.GetString(target)) { Version = version });
    }

    private protected override void CheckBeginning(ReadOnlySpan<byte> line)
    {
        int space = line.IndexOf((byte)' ');
        bool possible = space < 0 ? Verbs.AnyBeginsWith(line.TrimEnd((byte)'\r')) : Verbs.Find(line[..space]) != Verb.Unknown;
        if (!possible)
            Fail(ProtoError.InvalidMethod, "Invalid method encountered");
    }

    private protected override Limit BodyLimit => Limits.RequestBody;

    private protected override BodyKind BodyWithoutLength(Request request, bool codingGiven)
    {
        if (codingGiven)
            Fail(ProtoError.InvalidTransferEncoding, "Request has invalid `Transfer-Encoding`");
        return BodyKind.None;
    }
}
