using System.Buffers.Text;
using System.Text;

namespace Modules.Dido.Http;

/// <summary>The body length, transfer coding and connection options of an HTTP message.</summary>
struct MessageFraming()
{
    /// <summary>Gets the length of the body, or -1 if the message does not specify it.</summary>
    public long ContentLength { get; private set; } = -1;

    /// <summary>Gets whether the message has a transfer coding of any type.</summary>
    public bool HasTransferCoding { get; private set; }
    public bool IsChunked { get; private set; }
    public bool ClosesConnection { get; private set; }
    public bool KeepsAlive { get; private set; }

    /// <summary>Gets whether the sender waits for the status "100 Continue" before it sends the body.</summary>
    public bool ExpectsContinue { get; private set; }

    /// <summary>Evaluates a header field. Returns an error if the field is invalid, otherwise null.</summary>
    public (ProtoError Error, string Reason)? ReadField(Field field, ReadOnlySpan<byte> value)
    {
        switch (field)
        {
            case Field.ContentLength when HasTransferCoding:
            case Field.TransferEncoding when ContentLength >= 0:
                return (ProtoError.UnexpectedContentLength, "Content-Length can't be present with Transfer-Encoding");
            case Field.ContentLength when ContentLength >= 0:
                return (ProtoError.UnexpectedContentLength, "Duplicate Content-Length");
            case Field.ContentLength when value.IsEmpty:
                return (ProtoError.InvalidContentLength, "Empty Content-Length");
            case Field.ContentLength when value.ContainsAnyExceptInRange((byte)'0', (byte)'9'):
                return (ProtoError.InvalidContentLength, "Invalid character in Content-Length");
            case Field.ContentLength:
                if (!Utf8Parser.TryParse(value, out long length, out _))
                    return (ProtoError.InvalidContentLength, "Content-Length overflow");
                ContentLength = length;
                break;
            case Field.TransferEncoding:
                HasTransferCoding = true;
                // If "chunked" is not the last coding, the length of the body is unknown.
                IsChunked = Ascii.EqualsIgnoreCase(value[(value.LastIndexOf((byte)',') + 1)..].Trim(" \t"u8), "chunked"u8);
                break;
            case Field.Expect:
                ExpectsContinue = Ascii.EqualsIgnoreCase(value, "100-continue"u8);
                break;
            case Field.Connection:
                foreach (Range range in value.Split((byte)','))
                {
                    var option = value[range].Trim(" \t"u8);
                    ClosesConnection |= Ascii.EqualsIgnoreCase(option, "close"u8);
                    KeepsAlive |= Ascii.EqualsIgnoreCase(option, "keep-alive"u8);
                }
                break;
        }
        return null;
    }
}
