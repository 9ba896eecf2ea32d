using System.Buffers;
using Interpreter.Binding;

namespace Modules.Dido.Http;

/// <summary>The base class for requests and responses, with a header and a body. Scripts can change both directly.</summary>
[PyType("dido.http._Message")]
public abstract partial class Message
{
    /// <summary>The size in bytes of the read buffers of clients and servers.</summary>
    internal const int ReadBufferSize = 64 * 1024;

    /// <summary>The maximum size in bytes of a body that is copied after its header, so that both are sent together.</summary>
    const int MaxCopiedBodySize = 16 * 1024;

    /// <summary>
    /// The reused buffer for the text of messages. It is free again when the send call returns, because the call copies the bytes
    /// that it cannot send immediately.
    /// </summary>
    [ThreadStatic]
    static ArrayBufferWriter<byte>? sharedBuffer;

    [Py]
    public Stream Body { get; set; } = new();

    internal abstract Header BaseHeader { get; }

    /// <summary>
    /// Returns the entire message in the format in which it is sent, but without the fields that a client or server adds, such
    /// as Host.
    /// </summary>
    [Py]
    public Slice Dumps() => Slice.Copy(Write(null, includeBody: BaseHeader.AllowsBody));

    /// <param name="defaultFields">Fields that the sender adds if the header does not contain them.</param>
    internal void Send(Conn conn, Fields? defaultFields, Action<ErrorCode, long>? callback, bool includeBody = true)
    {
        includeBody &= BaseHeader.AllowsBody;
        if (!includeBody || Body.Size() <= MaxCopiedBodySize)
        {
            conn.Send(Write(defaultFields, includeBody), callback);
            return;
        }
        var stream = new Stream();
        stream.Append(Slice.Copy(Write(defaultFields, includeBody: false)));
        stream.Extand(Body);
        conn.Send(stream, callback);
    }

    /// <summary>Writes the message to the shared buffer. The result is valid until the next message is written.</summary>
    ReadOnlySpan<byte> Write(Fields? defaultFields, bool includeBody)
    {
        sharedBuffer ??= new(4096);
        sharedBuffer.ResetWrittenCount();
        BaseHeader.Write(sharedBuffer, Body.Size(), defaultFields);
        if (includeBody)
            foreach (Slice slice in Body.Slices)
                sharedBuffer.Write(slice.Span);
        return sharedBuffer.WrittenSpan;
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

    internal override Header BaseHeader => Header;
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

    internal override Header BaseHeader => Header;
}
