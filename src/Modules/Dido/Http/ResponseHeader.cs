/*
 * Holds the status and reason phrase of a response, writes them as its start line, and tells from
 * the status whether a body may follow.
 */
using System.Buffers;
using Interpreter.Binding;

namespace Modules.Dido.Http;

[PyType("dido.http.ResponseHeader", Doc = "The version, status and fields of an HTTP response.")]
public sealed partial class ResponseHeader : Header
{
    [Py]
    public ResponseHeader()
        : this(Status.OK) { }

    [Py]
    public ResponseHeader(Status result) => Result = result;

    [Py]
    public Status Result { get; set; }

    /// <summary>Gets or sets the reason phrase. If it is empty, the standard phrase of the status is sent.</summary>
    [Py]
    public string Reason
    {
        get;
        set => field = Validate(value);
    } = "";

    /// <summary>
    /// The response parser relies on this to end a message after its fields, even if they announce
    /// a length.
    /// </summary>
    internal override bool AllowsBody => (int)Result is not ((>= 100 and < 200) or 204 or 304);

    private protected override void WriteStartLine(IBufferWriter<byte> output)
    {
        WriteVersion(output);
        output.Write(" "u8);
        WriteNumber(output, (int)Result);
        output.Write(" "u8);
        // With an empty reason, status 404 is sent with its standard phrase.
        WriteText(output, Reason != "" ? Reason : ReasonPhrases.Get(Result));
        output.Write("\r\n"u8);
    }
}
