/*
 * Holds the method and target of a request and writes them as a start line such as "GET /
 * HTTP/1.1". The target keeps the text it was given; escaping happens only while the line is
 * written.
 */
using System.Buffers;
using System.Text;
using Interpreter.Binding;

namespace Modules.Dido.Http;

[PyType("dido.http.RequestHeader", Doc = "The method, target, version and fields of an HTTP request.")]
public sealed partial class RequestHeader : Header
{
    [Py]
    public RequestHeader()
        : this(Verb.Get, "/") { }

    /// <summary>
    /// Assigns through the property, so the target is validated here too.
    /// </summary>
    [Py]
    public RequestHeader(Verb method, string target) => (Method, Target) = (method, target);

    [Py]
    public Verb Method { get; set; }

    [Py]
    public string Target
    {
        get;
        set => field = Validate(value);
    }

    private protected override void WriteStartLine(IBufferWriter<byte> output)
    {
        WriteText(output, VerbNames.GetName(Method));
        output.Write(" "u8);
        // Only a character outside '!' to '~' triggers escaping: "/a é" is sent as "/a%20%C3%A9".
        // A '%' is kept, so a target that is already escaped is not escaped twice.
        WriteText(output, Target.AsSpan().ContainsAnyExceptInRange('!', '~') ? Escape(Target) : Target);
        output.Write(" "u8);
        WriteVersion(output);
        output.Write("\r\n"u8);
    }

    /// <summary>Escapes spaces, which would end the target, and non-ASCII characters, which many servers reject.</summary>
    static string Escape(string target) =>
        string.Concat(
            Encoding
                .UTF8.GetBytes(target)
                .Select(character => character is > 32 and < 127 ? $"{(char)character}" : $"%{character:X2}")
        );
}
