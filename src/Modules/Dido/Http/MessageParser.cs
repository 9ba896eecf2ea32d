using System.Buffers;
using System.Buffers.Text;
using System.Text;
using Engine;

namespace Modules.Dido.Http;

/// <summary>
/// Parses the messages in one direction of a connection from the bytes as they arrive. The parser rejects everything that other
/// programs could interpret differently: contradictory lengths, line feeds without a carriage return, folded lines and, in
/// requests, unknown transfer codings. After an error it parses nothing more.
/// </summary>
abstract class MessageParser<T>
    where T : Message
{
    /// <summary>The maximum size in bytes of the start line and all field lines of a message.</summary>
    const int MaxHeaderSize = 80 * 1024;
    const int MaxFields = 1000;

    /// <summary>
    /// The minimum memory in bytes that is counted for each received segment of a body. Some peers send each byte separately.
    /// </summary>
    const int MinSegmentCost = 256;

    /// <summary>The characters that a field name may contain.</summary>
    static readonly SearchValues<byte> nameCharacters = SearchValues.Create(Encoding.ASCII.GetBytes(Fields.Token));

    /// <summary>The characters that a field value must not contain: control characters except the tab.</summary>
    static readonly SearchValues<byte> controlCharacters = SearchValues.Create([
        .. Enumerable.Range(0, 32).Where(code => code != '\t').Select(code => (byte)code),
        127,
    ]);

    enum ParserState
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

    ParserState state;

    /// <summary>
    /// The lines of the current message. Field values are slices of this array, so each message gets a new array.
    /// </summary>
    byte[] headerBuffer = [];
    int lineStart;
    int lineEnd;

    MessageFraming framing = new();
    long remainingBodySize;
    long bodyMemoryCost;
    bool isLastMessageRead;

    public ProtoError Error { get; private set; }

    /// <summary>Gets a description of <see cref="Error"/>, or an empty string if there is no error.</summary>
    public string Reason { get; private set; } = "";

    /// <summary>
    /// Gets the start of the invalid line, for the log. Field values and queries are omitted, because they may be secret.
    /// </summary>
    public string Excerpt { get; private set; } = "";

    /// <summary>Gets whether the sender of the last message wants to keep the connection open.</summary>
    public bool KeepsAlive { get; private set; }

    /// <summary>
    /// Gets or sets whether the sender waits for the status "100 Continue" before it sends the body. The caller resets the
    /// value when it sends the status, and the parser when more bytes arrive.
    /// </summary>
    public bool IsWaitingForContinue { get; set; }

    /// <summary>Gets the memory in bytes that the incomplete message uses so far.</summary>
    public long MemoryCost => headerBuffer.Length + bodyMemoryCost;

    /// <summary>Gets the memory in bytes that the last complete message uses.</summary>
    public long LastMemoryCost { get; private set; }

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
            IsWaitingForContinue = false;
            bool isComplete = state switch
            {
                ParserState.Body or ParserState.Chunk or ParserState.BodyUntilEnd => ReadBody(ref input),
                _ => TryBufferLine(ref input) && ParseLine(headerBuffer.AsSpan(lineStart, lineEnd - lineStart - 2)),
            };
            if (isComplete && Error == ProtoError.OK)
                return CompleteMessage();
        }
        return null;
    }

    /// <summary>
    /// Reports the end of the connection. Returns the current message if its body extends to the end of the connection. Any other
    /// incomplete message is an error.
    /// </summary>
    public T? End()
    {
        if (state == ParserState.BodyUntilEnd)
            return CompleteMessage();
        if (Error == ProtoError.OK && (Current is not null || lineEnd > lineStart))
            Fail(ProtoError.InvalidEofState, "Invalid EOF state");
        return null;
    }

    private protected abstract T? ReadStartLine(ReadOnlySpan<byte> line);

    /// <summary>Reports an error if an incomplete first line cannot become valid any more.</summary>
    private protected abstract void CheckPartialStartLine(ReadOnlySpan<byte> line);

    /// <summary>Returns whether the message has no body, regardless of its fields.</summary>
    private protected virtual bool HasNoBody(T message) => false;

    private protected abstract Limit BodyLimit { get; }

    /// <summary>Determines how the body ends if the fields specify neither a length nor chunks.</summary>
    private protected abstract BodyKind GetUnspecifiedBodyKind(T message, bool hasTransferCoding);

    private protected T? Fail(ProtoError error, string reason)
    {
        (Error, Reason) = (error, reason);
        var line = headerBuffer.AsSpan(lineStart, lineEnd - lineStart).TrimEnd("\r\n"u8);
        int end = state is ParserState.Fields or ParserState.Trailer
            ? line.IndexOfAnyExcept(nameCharacters)
            : line.IndexOf((byte)'?');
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
    bool TryBufferLine(ref ReadOnlySpan<byte> input)
    {
        int end = input.IndexOf((byte)'\n');
        var segment = end < 0 ? input : input[..(end + 1)];
        input = input[segment.Length..];
        if (lineEnd + segment.Length > MaxHeaderSize)
        {
            Fail(ProtoError.User, "Header overflow");
            return false;
        }
        if (lineEnd + segment.Length > headerBuffer.Length)
            Array.Resize(ref headerBuffer, Math.Max(Math.Max(512, 2 * headerBuffer.Length), lineEnd + segment.Length));
        segment.CopyTo(headerBuffer.AsSpan(lineEnd));
        lineEnd += segment.Length;

        var line = headerBuffer.AsSpan(lineStart, lineEnd - lineStart);
        bool isLineEnded = end >= 0;
        if (!isLineEnded && state == ParserState.StartLine)
            CheckPartialStartLine(line);
        if (!isLineEnded)
            return false;
        if (line.Length >= 2 && line[^2] == '\r')
            return true;
        Fail(ProtoError.Strict, "Missing expected CR before LF");
        return false;
    }

    /// <summary>Parses a line. Returns true if the line completes the message.</summary>
    bool ParseLine(ReadOnlySpan<byte> line)
    {
        switch (state)
        {
            case ParserState.StartLine when line.IsEmpty:
                // Some peers send an empty line after a body.
                lineEnd = lineStart;
                return false;
            case ParserState.StartLine when isLastMessageRead:
                Fail(ProtoError.ClosedConnection, "Data after `Connection: close`");
                return false;
            case ParserState.StartLine:
                Current = ReadStartLine(line);
                state = ParserState.Fields;
                break;
            case ParserState.Fields when line.IsEmpty:
                return EvaluateHeader();
            case ParserState.Trailer when line.IsEmpty:
                return true;
            case ParserState.Fields:
            case ParserState.Trailer:
                ReadField(line);
                break;
            case ParserState.ChunkSize:
                ReadChunkSize(line);
                lineEnd = lineStart;
                return false;
            case ParserState.ChunkEnd:
                if (!line.IsEmpty)
                    Fail(ProtoError.Strict, "Expected LF after chunk data");
                state = ParserState.ChunkSize;
                lineEnd = lineStart;
                return false;
        }
        lineStart = lineEnd;
        return false;
    }

    void ReadField(ReadOnlySpan<byte> line)
    {
        int colon = line.IndexOf((byte)':');
        if (colon <= 0 || line[..colon].ContainsAnyExcept(nameCharacters))
        {
            bool isFolded = line[0] is (byte)' ' or (byte)'\t';
            Fail(ProtoError.InvalidHeaderToken, isFolded ? "Unexpected whitespace after header value" : "Invalid header token");
            return;
        }
        var name = line[..colon];
        var value = line[(colon + 1)..].Trim(" \t"u8);
        if (value.ContainsAny(controlCharacters))
        {
            bool hasBareReturn = value.Contains((byte)'\r');
            Fail(
                hasBareReturn ? ProtoError.LfExpected : ProtoError.InvalidHeaderToken,
                hasBareReturn ? "Missing expected LF after header value" : "Invalid header value char"
            );
            return;
        }
        Fields fields = Current!.BaseHeader.Fields;
        if (fields.Count >= MaxFields)
        {
            Fail(ProtoError.User, "Header overflow");
            return;
        }
        // A trailer must not change header fields, because they have already been evaluated.
        if (state == ParserState.Trailer && fields.Has(name))
            return;
        if (state == ParserState.Fields && framing.ReadField(FieldTable.Find(name), value) is var (error, reason))
            Fail(error, reason);
        else
            fields.Add(
                name,
                new(headerBuffer, lineStart + line.Length - line[(colon + 1)..].TrimStart(" \t"u8).Length, value.Length)
            );
    }

    /// <summary>Evaluates the header after its last field. Returns true if no body follows.</summary>
    bool EvaluateHeader()
    {
        lineStart = lineEnd;
        T message = Current!;
        BodyKind kind =
            framing.IsChunked ? BodyKind.Chunked
            : framing.ContentLength >= 0 ? BodyKind.FixedLength
            : GetUnspecifiedBodyKind(message, framing.HasTransferCoding);
        if (HasNoBody(message))
            kind = BodyKind.None;
        bool isHttp11 = message.BaseHeader.Version is not ((1, 0) or (0, 9));
        KeepsAlive = kind != BodyKind.UntilEnd && !framing.ClosesConnection && (isHttp11 || framing.KeepsAlive);
        remainingBodySize = kind == BodyKind.FixedLength ? framing.ContentLength : 0;
        if (remainingBodySize > BodyLimit.Maximum)
            Fail(ProtoError.User, BodyLimit.CreateException().Message);
        state = kind switch
        {
            BodyKind.Chunked => ParserState.ChunkSize,
            BodyKind.UntilEnd => ParserState.BodyUntilEnd,
            _ => ParserState.Body,
        };
        bool isComplete = state == ParserState.Body && remainingBodySize == 0;
        IsWaitingForContinue = framing.ExpectsContinue && isHttp11 && !isComplete;
        return isComplete;
    }

    void ReadChunkSize(ReadOnlySpan<byte> line)
    {
        int end = line.IndexOfAny((byte)';', (byte)' ', (byte)'\t');
        var digits = end < 0 ? line : line[..end];
        if (
            digits.IsEmpty
            || !Utf8Parser.TryParse(digits, out remainingBodySize, out int parsedLength, 'x')
            || parsedLength != digits.Length
            || remainingBodySize < 0
        )
            Fail(ProtoError.InvalidChunkSize, "Invalid character in chunk size");
        else if (end >= 0 && line[end..].TrimStart(" \t"u8) is { IsEmpty: false } extensions && extensions[0] != ';')
            Fail(ProtoError.InvalidChunkSize, "Invalid character in chunk size");
        else if (line.ContainsAny(controlCharacters))
            Fail(ProtoError.Strict, "Invalid character in chunk extensions");
        state = remainingBodySize == 0 ? ParserState.Trailer : ParserState.Chunk;
    }

    /// <summary>Adds the next bytes of the body to the message. Returns true if these bytes complete the message.</summary>
    bool ReadBody(ref ReadOnlySpan<byte> input)
    {
        var segment =
            state == ParserState.BodyUntilEnd || input.Length < remainingBodySize ? input : input[..(int)remainingBodySize];
        bodyMemoryCost += Math.Max(segment.Length, MinSegmentCost);
        if (bodyMemoryCost > BodyLimit.Maximum + MinSegmentCost)
        {
            Fail(ProtoError.User, BodyLimit.CreateException().Message);
            return false;
        }
        Current!.Body.Append(Slice.Copy(segment));
        input = input[segment.Length..];
        if (state == ParserState.BodyUntilEnd)
            return false;
        remainingBodySize -= segment.Length;
        if (remainingBodySize > 0 || state == ParserState.Body)
            return remainingBodySize == 0;
        state = ParserState.ChunkEnd;
        return false;
    }

    T CompleteMessage()
    {
        T message = Current!;
        // The chunks have been combined to a plain body. If a forwarded message still announced chunks, the next recipient would
        // interpret the body as further messages.
        if (framing.HasTransferCoding)
            message.BaseHeader.Fields.Remove(Field.TransferEncoding);
        LastMemoryCost = MemoryCost;
        Reset();
        isLastMessageRead = !KeepsAlive;
        return message;
    }

    void Reset()
    {
        Current = null;
        (headerBuffer, lineStart, lineEnd, bodyMemoryCost) = ([], 0, 0, 0);
        (state, framing) = (ParserState.StartLine, new());
    }
}

/// <summary>Specifies how the end of a body is determined.</summary>
enum BodyKind
{
    None,
    FixedLength,
    Chunked,
    UntilEnd,
}
