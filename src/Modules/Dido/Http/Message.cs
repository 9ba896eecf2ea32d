using System.Buffers;
using Interpreter.Binding;

namespace Modules.Dido.Http;

/// <summary>The base class for requests and responses, with a header and a body. Scripts can change both directly.</summary>
[PyType("dido.http._Message")]
public abstract partial class Message
{
    /// <summary>The size in bytes of the read buffers of clients and servers.</summary>
    internal const int ReadSize = 64 * 1024;

    /// <summary>The maximum size in bytes of a body that is copied after its header, so that both are sent together.</summary>
    const int SmallBody = 16 * 1024;

    /// <summary>
    /// The reused buffer for the text of messages. It is free again when the send call returns, because the call copies the bytes
    /// that it cannot send immediately.
    /// </summary>
    [ThreadStatic]
    static ArrayBufferWriter<byte>? text;

    [Py]
    public Stream Body { get; set; } = new();

    internal abstract Header Head { get; }

    /// <summary>Returns the entire message as it is sent.</summary>
    [Py]
    public Slice Dumps() => Slice.Copy(Write(null, withBody: Head.AllowsBody));

    /// <param name="added">Fields that the sender adds if the header does not contain them.</param>
    internal void Send(Conn conn, Fields? added, Action<ErrorCode, long>? callback, bool withBody = true)
    {
        withBody &= Head.AllowsBody;
        if (!withBody || Body.Size() <= SmallBody)
        {
            conn.Send(Write(added, withBody), callback);
            return;
        }
        var whole = new Stream();
        whole.Append(Slice.Copy(Write(added, withBody: false)));
        whole.Extand(Body);
        conn.Send(whole, callback);
    }

    /// <summary>Writes the message to the shared buffer. The result is valid until the next message is written.</summary>
    ReadOnlySpan<byte> Write(Fields? added, bool withBody)
    {
        text ??= new(4096);
        text.ResetWrittenCount();
        Head.Write(text, Body.Size(), added);
        if (withBody)
            foreach (Slice slice in Body.Slices)
                text.Write(slice.Span);
        return text.WrittenSpan;
    }
}

[PyType("dido.http.Request", Doc = "An HTTP request.")]
public sealed partial class Request : Message
{
    [Py]
    public Request()
        : this(new()) { }

    [Py]
    public Request(RequestHeader header) => Header = header;

    [Py]
    public RequestHeader Header { get; set; }

    internal override Header Head => Header;
}

[PyType("dido.http.Response", Doc = "An HTTP response.")]
public sealed partial class Response : Message
{
    [Py]
    public Response()
        : this(new ResponseHeader()) { }

    [Py]
    public Response(ResponseHeader header) => Header = header;

    [Py]
    public Response(Status status)
        : this(new ResponseHeader(status)) { }

    [Py]
    public ResponseHeader Header { get; set; }

    internal override Header Head => Header;
}
