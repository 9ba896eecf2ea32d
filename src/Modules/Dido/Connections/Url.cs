namespace Modules.Dido;

/// <summary>The parts of a URL that connections and requests need.</summary>
/// <param name="Service">The port, or the name of the scheme if the URL contains no port.</param>
/// <param name="Authority">The host and port as written, for the Host header field.</param>
/// <param name="Target">The path and query.</param>
readonly record struct Url(string Host, string Service, string Authority, string Target)
{
    /// <summary>Parses a URL. Returns false if it has no host, or neither port nor scheme.</summary>
    public static bool TryParse(string text, out Url url)
    {
        int schemeEnd = FindSchemeEnd(text);
        string scheme = schemeEnd < 0 ? "" : text[..schemeEnd];
        // The fragment after "#" is not sent to the server.
        string remainder = (schemeEnd < 0 ? text : text[(schemeEnd + 3)..]).Split('#')[0];
        int end = remainder.IndexOfAny(['/', '?']);
        string authority = end < 0 ? remainder : remainder[..end];
        string target = end < 0 ? "/" : remainder[end..];
        if (target[0] == '?')
            target = "/" + target;

        // The colons of an IPv6 address are inside brackets.
        int bracket = authority.StartsWith('[') ? authority.IndexOf(']') : -1;
        int colon = authority.IndexOf(':', bracket + 1);
        string host = colon < 0 ? authority : authority[..colon];
        string port = colon < 0 ? "" : authority[(colon + 1)..];
        url = new(host.Trim('[', ']'), port == "" ? scheme : port, authority, target);
        return url.Host != "" && url.Service != "";
    }

    /// <summary>
    /// Returns the index at which the scheme ends, or -1 if there is none. A query may contain another URL, whose scheme does not
    /// count.
    /// </summary>
    public static int FindSchemeEnd(string text)
    {
        int end = text.IndexOf("://", StringComparison.Ordinal);
        return end < text.IndexOfAny(['/', '?', '#']) ? end : -1;
    }
}
