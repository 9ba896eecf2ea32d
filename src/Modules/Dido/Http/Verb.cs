using System.Text;
using Interpreter.Binding;

namespace Modules.Dido.Http;

/// <summary>The HTTP request methods. Messages contain them in capital letters.</summary>
[PyType("dido.http.Verb")]
public enum Verb
{
    Unknown,
    Delete,
    Get,
    Head,
    Post,
    Put,
    Connect,
    Options,
    Trace,
    Copy,
    Lock,
    Mkcol,
    Move,
    Propfind,
    Proppatch,
    Search,
    Unlock,
    Bind,
    Rebind,
    Unbind,
    Acl,
    Report,
    Mkactivity,
    Checkout,
    Merge,
    Msearch,
    Notify,
    Subscribe,
    Unsubscribe,
    Patch,
    Purge,
    Mkcalendar,
    Link,
    Unlink,
}

static class VerbNames
{
    static readonly string[] names = [.. Enum.GetNames<Verb>().Select(name => name.ToUpperInvariant())];

    static VerbNames()
    {
        names[(int)Verb.Unknown] = "<unknown>";
        names[(int)Verb.Msearch] = "M-SEARCH";
    }

    public static string GetName(Verb verb) => names[(int)verb];

    public static Verb Find(ReadOnlySpan<byte> text)
    {
        for (int i = 1; i < names.Length; i++)
            if (Ascii.Equals(text, names[i]))
                return (Verb)i;
        return Verb.Unknown;
    }

    /// <summary>Returns whether the name of any HTTP method starts with the given text.</summary>
    public static bool IsNamePrefix(ReadOnlySpan<byte> text)
    {
        for (int i = 1; i < names.Length; i++)
            if (text.Length <= names[i].Length && Ascii.Equals(text, names[i].AsSpan(0, text.Length)))
                return true;
        return false;
    }
}
