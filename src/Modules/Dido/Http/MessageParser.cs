using System.Buffers;
using System.Buffers.Text;
using System.Text;
using Engine;

namespace Modules.Dido.Http;

/// <summary>
/// Parses the messages in one direction of a connection from the bytes as they arrive. The parser rejects everything that other
/// programs could interpret differently: contradictory lengths, line feeds without a carriage return, folded lines and unknown
/// transfer codings. After an error it parses nothing more.
/// </summary>
abstract class MessageParser<T>
    where T : Message
{
    /// <summary>The maximum size in bytes of all lines of a message, and the maximum number of fields.</summary>
    const int LongestHead = 80 * 1024;
    const int MostFields = 1000;

    /// <summary>
    /// The minimum memory in bytes that a segment of a body uses. Some peers send each byte as a separate segment.
    /// </summary>
    const int PieceCost = 256;

    /// <summary>The characters that a field name may contain.</summary>
    static readonly SearchValues<byte> token = SearchValues.Create(Encoding.ASCII.GetBytes(Fields.Token));

    /// <summary>The characters that a field value must not contain: control characters except the tab.</summary>
    static readonly SearchValues<byte> control = SearchValues.Create([
        .. Enumerable.Range(0, 32).Where(code => code != '\t').Select(code => (byte)code),
        127,
    ]);

    enum Step
    {
        StartLine,
        Fields,
        Body,
        BodyUntilEnd,
        ChunkSize,
        Chunk,
        ChunkEnd,
        Trailer,
    }

    Step step;

    /// <summary>
    /// The lines of the current message. Field values are slices of this array, so each message gets a new array.
    /// </summary>
    byte[] head = [];
    int lineStart;
    int lineEnd;

    Announced announced = new();
    long bodyLeft;
    long bodyCost;
    bool lastMessageRead;

    public ProtoError Error { get; private set; }

    /// <summary>Gets a description of the error.</summary>
    public string Reason { get; private set; } = "";

    /// <summary>
    /// Gets the start of the invalid line, for the log. Field values and queries are omitted, because they may be secret.
    /// </summary>
    public string Excerpt { get; private set; } = "";

    /// <summary>Gets whether the sender of the last message wants to keep the connection open.</summary>
    public bool KeepsAlive { get; private set; }

    /// <summary>
    /// Gets or sets whether the sender waits for the status "100 Continue" before it sends the body. The caller resets the value
    /// when it sends the status.
    /// </summary>
    public bool HoldsBodyBack { get; set; }

    /// <summary>Gets the memory in bytes that the incomplete message uses so far.</summary>
    public long Cost => head.Length + bodyCost;

    /// <summary>Gets the memory in bytes that the last complete message uses.</summary>
    public long LastCost { get; private set; }

    /// <summary>Gets the message that is being parsed, or null between messages.</summary>
    private protected T? Current { get; private set; }

    /// <summary>
    /// Parses the input up to the end of the next message and removes the parsed bytes from the front of the input. Returns null
    /// if more bytes are needed or the input is invalid.
    /// </summary>
    public T? Read(ref ReadOnlySpan<byte> input)
    {
        while (!input.IsEmpty && Error == ProtoError.OK)
        {
            HoldsBodyBack = false;
            bool complete = step switch
            {
                Step.Body or Step.Chunk or Step.BodyUntilEnd => ReadBody(ref input),
                _ => TakeLine(ref input) && ReadLine(head.AsSpan(lineStart, lineEnd - lineStart - 2)),
            };
            if (complete && Error == ProtoError.OK)
                return Complete();
        }
        return null;
    }

    /// <summary>
    /// Reports the end of the connection. Returns the current message if its body extends to the end of the connection. Any other
    /// incomplete message is an error.
    /// </summary>
    public T? End()
    {
        if (step == Step.BodyUntilEnd)
            return Complete();
        if (Error == ProtoError.OK && (Current is not null || lineEnd > lineStart))
            Fail(ProtoError.InvalidEofState, "Invalid EOF state");
        return null;
    }

    private protected abstract T? ReadStartLine(ReadOnlySpan<byte> line);

    /// <summary>Reports an error if an incomplete first line cannot become valid any more.</summary>
    private protected abstract void CheckBeginning(ReadOnlySpan<byte> line);

    /// <summary>Returns whether the message has no body, regardless of its fields.</summary>
    private protected virtual bool HasNoBody(T message) => false;

    private protected abstract Limit BodyLimit { get; }

    /// <summary>Determines how the body ends if the fields specify neither a length nor chunks.</summary>
    private protected abstract BodyKind BodyWithoutLength(T message, bool codingGiven);

    private protected T? Fail(ProtoError error, string reason)
    {
        (Error, Reason) = (error, reason);
        var line = head.AsSpan(lineStart, lineEnd - lineStart).TrimEnd("\r\n"u8);
        int end = step is Step.Fields or Step.Trailer ? line.IndexOfAnyExcept(token) : line.IndexOf((byte)'?');
        Excerpt = Log.Quote(end < 0 ? line : line[..end]);
        return null;
    }

    /// <summary>Parses a version such as "HTTP/1.1".</summary>
    private protected bool ReadVersion(ReadOnlySpan<byte> text, out (int, int) version)
    {
        version = default;
        if (!text.StartsWith("HTTP/"u8))
            Fail(ProtoError.InvalidConstant, "Expected HTTP/");
        else if (text.Length != 8 || text[6] != '.' || !char.IsAsciiDigit((char)text[5]) || !char.IsAsciiDigit((char)text[7]))
            Fail(ProtoError.InvalidVersion, "Invalid HTTP version");
        else
        {
            version = (text[5] - '0', text[7] - '0');
            if (version is (1, 0) or (1, 1) or (0, 9) or (2, 0))
                return true;
            Fail(ProtoError.InvalidVersion, "Invalid HTTP version");
        }
        return false;
    }

    /// <summary>
    /// Moves the input up to the next line feed to the header buffer. Returns false if the line is incomplete or invalid.
    /// </summary>
    bool TakeLine(ref ReadOnlySpan<byte> input)
    {
        int end = input.IndexOf((byte)'\n');
        var piece = end < 0 ? input : input[..(end + 1)];
        input = input[piece.Length..];
        if (lineEnd + piece.Length > LongestHead)
        {
            Fail(ProtoError.User, "Header overflow");
            return false;
        }
        if (lineEnd + piece.Length > head.Length)
            Array.Resize(ref head, Math.Max(Math.Max(512, 2 * head.Length), lineEnd + piece.Length));
        piece.CopyTo(head.AsSpan(lineEnd));
        lineEnd += piece.Length;

        var line = head.AsSpan(lineStart, lineEnd - lineStart);
        bool ended = end >= 0;
        if (!ended && step == Step.StartLine)
            CheckBeginning(line);
        if (!ended)
            return false;
        if (line.Length >= 2 && line[^2] == '\r')
            return true;
        Fail(ProtoError.Strict, "Missing expected CR before LF");
        return false;
    }

    /// <summary>Parses a line. Returns true if the line completes the message.</summary>
    bool ReadLine(ReadOnlySpan<byte> line)
    {
        switch (step)
        {
            case Step.StartLine when line.IsEmpty:
                // Some peers send an empty line after a body.
                lineEnd = lineStart;
                return false;
            case Step.StartLine when lastMessageRead:
                Fail(ProtoError.ClosedConnection, "Data after `Connection: close`");
                return false;
            case Step.StartLine:
                Current = ReadStartLine(line);
                step = Step.Fields;
                break;
            case Step.Fields when line.IsEmpty:
                return EndFields();
            case Step.Trailer when line.IsEmpty:
                return true;
            case Step.Fields:
            case Step.Trailer:
                ReadField(line);
                break;
            case Step.ChunkSize:
                ReadChunkSize(line);
                lineEnd = lineStart;
                return false;
            case Step.ChunkEnd:
                if (!line.IsEmpty)
                    Fail(ProtoError.Strict, "Expected LF after chunk data");
                step = Step.ChunkSize;
                lineEnd = lineStart;
                return false;
        }
        lineStart = lineEnd;
        return false;
    }

    void ReadField(ReadOnlySpan<byte> line)
    {
        int colon = line.IndexOf((byte)':');
        if (colon <= 0 || line[..colon].ContainsAnyExcept(token))
        {
            bool folded = line[0] is (byte)' ' or (byte)'\t';
            Fail(ProtoError.InvalidHeaderToken, folded ? "Unexpected whitespace after header value" : "Invalid header token");
            return;
        }
        var name = line[..colon];
        var value = line[(colon + 1)..].Trim(" \t"u8);
        if (value.ContainsAny(control))
        {
            bool bareReturn = value.Contains((byte)'\r');
            Fail(
                bareReturn ? ProtoError.LfExpected : ProtoError.InvalidHeaderToken,
                bareReturn ? "Missing expected LF after header value" : "Invalid header value char"
            );
            return;
        }
        Fields fields = Current!.Head.Fields;
        if (fields.Count >= MostFields)
        {
            Fail(ProtoError.User, "Header overflow");
            return;
        }
        // A trailer must not change header fields, because they have already been evaluated.
        if (step == Step.Trailer && fields.Has(name))
            return;
        if (step == Step.Fields && announced.Note(FieldTable.Find(name), value) is var (error, reason))
            Fail(error, reason);
        else
            fields.Add(name, new(head, lineStart + line.Length - line[(colon + 1)..].TrimStart(" \t"u8).Length, value.Length));
    }

    /// <summary>Evaluates the header after its last field. Returns true if no body follows.</summary>
    bool EndFields()
    {
        lineStart = lineEnd;
        T message = Current!;
        BodyKind kind =
            announced.IsChunked ? BodyKind.Chunked
            : announced.ContentLength >= 0 ? BodyKind.Sized
            : BodyWithoutLength(message, announced.HasCoding);
        if (HasNoBody(message))
            kind = BodyKind.None;
        bool newer = message.Head.Version is not ((1, 0) or (0, 9));
        KeepsAlive = kind != BodyKind.UntilEnd && !announced.IsLast && (newer || announced.KeepsAlive);
        bodyLeft = kind == BodyKind.Sized ? announced.ContentLength : 0;
        if (bodyLeft > BodyLimit.Most)
            Fail(ProtoError.User, BodyLimit.Refusal().Message);
        step = kind switch
        {
            BodyKind.Chunked => Step.ChunkSize,
            BodyKind.UntilEnd => Step.BodyUntilEnd,
            _ => Step.Body,
        };
        bool complete = step == Step.Body && bodyLeft == 0;
        HoldsBodyBack = announced.WaitsWithBody && newer && !complete;
        return complete;
    }

    void ReadChunkSize(ReadOnlySpan<byte> line)
    {
        int end = line.IndexOfAny((byte)';', (byte)' ', (byte)'\t');
        var digits = end < 0 ? line : line[..end];
        if (
            digits.IsEmpty
            || !Utf8Parser.TryParse(digits, out bodyLeft, out int read, 'x')
            || read != digits.Length
            || bodyLeft < 0
        )
            Fail(ProtoError.InvalidChunkSize, "Invalid character in chunk size");
        else if (end >= 0 && line[end..].TrimStart(" \t"u8) is { IsEmpty: false } rest && rest[0] != ';')
            Fail(ProtoError.InvalidChunkSize, "Invalid character in chunk size");
        else if (line.ContainsAny(control))
            Fail(ProtoError.Strict, "Invalid character in chunk extensions");
        step = bodyLeft == 0 ? Step.Trailer : Step.Chunk;
    }

    /// <summary>Adds the next bytes of the body to the message. Returns true if they complete the body.</summary>
    bool ReadBody(ref ReadOnlySpan<byte> input)
    {
        var piece = step == Step.BodyUntilEnd || input.Length < bodyLeft ? input : input[..(int)bodyLeft];
        bodyCost += Math.Max(piece.Length, PieceCost);
        if (bodyCost > BodyLimit.Most + PieceCost)
        {
            Fail(ProtoError.User, BodyLimit.Refusal().Message);
            return false;
        }
        Current!.Body.Append(Slice.Copy(piece));
        input = input[piece.Length..];
        if (step == Step.BodyUntilEnd)
            return false;
        bodyLeft -= piece.Length;
        if (bodyLeft > 0 || step == Step.Body)
            return bodyLeft == 0;
        step = Step.ChunkEnd;
        return false;
    }

    T Complete()
    {
        T message = Current!;
        // The chunks have been combined to a plain body. If a forwarded message still announced chunks, the next recipient would
        // interpret the body as further messages.
        if (announced.HasCoding)
            message.Head.Fields.Remove(Field.TransferEncoding);
        LastCost = Cost;
        Reset();
        lastMessageRead = !KeepsAlive;
        return message;
    }

    void Reset()
    {
        Current = null;
        (head, lineStart, lineEnd, bodyCost) = ([], 0, 0, 0);
        (step, announced) = (Step.StartLine, new());
    }
}

/// <summary>Specifies how the end of a body is determined.</summary>
enum BodyKind
{
    None,
    Sized,
    Chunked,
    UntilEnd,
}
