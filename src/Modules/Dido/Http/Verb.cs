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

static class Verbs
{
    static readonly string[] texts = [.. Enum.GetNames<Verb>().Select(name => name.ToUpperInvariant())];

    static Verbs()
    {
        texts[(int)Verb.Unknown] = "<unknown>";
        texts[(int)Verb.Msearch] = "M-SEARCH";
    }

    public static string Text(Verb verb) => texts[(int)verb];

    public static Verb Find(ReadOnlySpan<byte> text)
    {
        for (int i = 1; i < texts.Length; i++)
            if (Ascii.Equals(text, texts[i]))
                return (Verb)i;
        return Verb.Unknown;
    }

    /// <summary>Returns whether the name of a method starts with this text.</summary>
    public static bool AnyBeginsWith(ReadOnlySpan<byte> text)
    {
        for (int i = 1; i < texts.Length; i++)
            if (text.Length <= texts[i].Length && Ascii.Equals(text, texts[i].AsSpan(0, text.Length)))
                return true;
        return false;
    }
}
