using System.Buffers;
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
        WriteText(to, Target.Contains(' ') ? Target.Replace(" ", "%20", StringComparison.Ordinal) : Target);
        to.Write(" "u8);
        WriteVersion(to);
        to.Write("\r\n"u8);
    }
}
