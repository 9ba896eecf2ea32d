/*
 * Supplies the request-specific steps of the message parser: the start line, the early check of an
 * incomplete one, and the rules for bodies. Failures are recorded in the base class, whose read
 * loop then stops and returns no message.
 */
using System.Text;
using Engine;

namespace Modules.Dido.Http;

sealed class RequestParser : MessageParser<Request>
{
    private protected override Request? ReadStartLine(ReadOnlySpan<byte> line)
    {
        int firstSpace = line.IndexOf((byte)' ');
        int lastSpace = line.LastIndexOf((byte)' ');
        Verb method = VerbNames.Find(firstSpace < 0 ? line : line[..firstSpace]);
        if (method == Verb.Unknown)
            return Fail(ProtoError.InvalidMethod, "Invalid method encountered");
        if (firstSpace < 0)
            return Fail(ProtoError.InvalidMethod, "Expected space after method");
        // A single space means that the version is missing, as in "GET /".
        if (firstSpace == lastSpace)
            return Fail(ProtoError.InvalidConstant, "Expected HTTP/");
        // The target spans from the first to the last space, so further spaces fall inside it:
        // "GET /a b HTTP/1.1" yields "/a b", which the next check rejects.
        var target = line[(firstSpace + 1)..lastSpace];
        if (target.IsEmpty || target.ContainsAnyInRange((byte)0, (byte)' ') || target.Contains((byte)127))
            return Fail(ProtoError.InvalidUrl, "Invalid characters in url");
        if (!ReadVersion(line[(lastSpace + 1)..], out var version))
            return null;
        return new(new(method, Encoding.UTF8.GetString(target)) { Version = version });
    }

    private protected override void CheckPartialStartLine(ReadOnlySpan<byte> line)
    {
        int space = line.IndexOf((byte)' ');
        // "GE" passes as the start of a name, but once a space has arrived the name must be
        // complete. A carriage return may already be here without its line feed.
        bool isValid =
            space < 0 ? VerbNames.IsNamePrefix(line.TrimEnd((byte)'\r')) : VerbNames.Find(line[..space]) != Verb.Unknown;
        if (!isValid)
            Fail(ProtoError.InvalidMethod, "Invalid method encountered");
    }

    private protected override Limit BodyLimit => Limits.RequestBody;

    private protected override BodyKind GetUnspecifiedBodyKind(Request request, bool hasTransferCoding)
    {
        // The recorded error keeps the base class from returning the request, although the kind
        // returned below would complete it.
        if (hasTransferCoding)
            Fail(ProtoError.InvalidTransferEncoding, "Request has invalid `Transfer-Encoding`");
        return BodyKind.None;
    }
}
