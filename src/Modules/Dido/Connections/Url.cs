namespace Modules.Dido;

/// <summary>The parts of an address text that a connection and a request need.</summary>
/// <param name="Service">The port, or the scheme's name where none is given.</param>
/// <param name="Authority">Host and port as written, for the Host field.</param>
/// <param name="Target">Path and query.</param>
readonly record struct Url(string Host, string Service, string Authority, string Target)
{
    /// <summary>False without a host, or with neither port nor scheme.</summary>
    public static bool TryParse(string text, out Url url)
    {
        int schemeEnd = SchemeEnd(text);
        string scheme = schemeEnd < 0 ? "" : text[..schemeEnd];
        // What follows a "#" is the asker's own affair.
        string rest = (schemeEnd < 0 ? text : text[(schemeEnd + 3)..]).Split('#')[0];
        int end = rest.IndexOfAny(['/', '?']);
        string authority = end < 0 ? rest : rest[..end];
        string target = end < 0 ? "/" : rest[end..];
        if (target[0] == '?')
            target = "/" + target;

        // The colons of an IPv6 address stand in brackets.
        int bracket = authority.StartsWith('[') ? authority.IndexOf(']') : -1;
        int colon = authority.IndexOf(':', bracket + 1);
        string host = colon < 0 ? authority : authority[..colon];
        string port = colon < 0 ? "" : authority[(colon + 1)..];
        url = new(host.Trim('[', ']'), port == "" ? scheme : port, authority, target);
        return url.Host != "" && url.Service != "";
    }

    /// <summary>-1 without a scheme. A query may hold another URL, whose scheme is not this one's.</summary>
    public static int SchemeEnd(string text)
    {
        int end = text.IndexOf("://", StringComparison.Ordinal);
        return end < text.IndexOfAny(['/', '?', '#']) ? end : -1;
    }
}
