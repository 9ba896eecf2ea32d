using System.Buffers;
using System.Text;
using Interpreter.Binding;

namespace Modules.Dido.Http;

[PyType("dido.http.RequestHeader", Doc = "Method, target, version and fields of an HTTP request.")]
public sealed partial class RequestHeader : Header
{
    [Py]
    public RequestHeader()
        : this(Verb.Get, "/") { }

    [Py]
    public RequestHeader(Verb method, string target) => (Method, Target) = (method, target);

    [Py]
    public Verb Method { get; set; }

    [Py]
    public string Target
    {
        get;
        set => field = Checked(value);
    }

    private protected override void WriteStartLine(IBufferWriter<byte> to)
    {
        WriteText(to, Verbs.Text(Method));
        to.Write(" "u8);
        WriteText(to, Target.AsSpan().ContainsAnyExceptInRange('!', '~') ? Escape(Target) : Target);
        to.Write(" "u8);
        WriteVersion(to);
        to.Write("\r\n"u8);
    }

    /// <summary>Escapes spaces, which would end the target, and non-ASCII characters, which many servers reject.</summary>
    static string Escape(string target) =>
        string.Concat(
            Encoding.UTF8.GetBytes(target).Select(letter => letter is > 32 and < 127 ? $"{(char)letter}" : $"%{letter:X2}")
        );
}
