using System.Buffers;
using System.Buffers.Text;
using System.Text;
using Engine;

namespace Modules.Dido.Http;

/// <summary>
/// Reads the messages of one direction of a connection from the bytes as they arrive. It is strict where peers could read a
/// message differently: lengths that disagree, bare line feeds, folded lines, unknown transfer codings. After an error it
/// reads nothing more.
/// </summary>
abstract class MessageParser<T>
    where T : Message
{
    /// <summary>The most that the lines of one message may take, and the most fields.</summary>
    const int LongestHead = 80 * 1024;
    const int MostFields = 1000;

    /// <summary>What a piece of a body takes besides its bytes, at least. Some peers send each byte as a piece of its own.</summary>
    const int PieceCost = 256;

    /// <summary>What a field name consists of.</summary>
    static readonly SearchValues<byte> token = SearchValues.Create(Encoding.ASCII.GetBytes(Fields.Token));

    /// <summary>What no field value may hold: control characters except the tab.</summary>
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

    /// <summary>The lines of the message so far. Values are slices of it, so a full one is replaced, not reused.</summary>
    byte[] head = [];
    int lineStart;
    int lineEnd;

    Announced announced = new();
    long bodyLeft;
    long bodyCost;
    bool lastMessageRead;

    public ProtoError Error { get; private set; }

    /// <summary>What was wrong, in words.</summary>
    public string Reason { get; private set; } = "";

    /// <summary>Where that was, for the log. Values of fields and queries are left out: they may be secret.</summary>
    public string Excerpt { get; private set; } = "";

    /// <summary>Whether the sender of the last message wants to go on with this connection.</summary>
    public bool KeepsAlive { get; private set; }

    /// <summary>Whether the sender holds the body back until it is told to go ahead. Who tells it so clears this.</summary>
    public bool HoldsBodyBack { get; set; }

    /// <summary>The memory in bytes that the incomplete message takes so far.</summary>
    public long Cost => head.Length + bodyCost;

    /// <summary>The memory in bytes that the last complete message takes.</summary>
    public long LastCost { get; private set; }

    /// <summary>The message being read; null between two.</summary>
    private protected T? Current { get; private set; }

    /// <summary>
    /// Reads up to the end of the next message and takes what it has read off the front. Null when more bytes are needed, or
    /// the input is wrong.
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

    /// <summary>The connection has ended. A message whose end that marks is complete now; another one is cut off.</summary>
    public T? End()
    {
        if (step == Step.BodyUntilEnd)
            return Complete();
        if (Error == ProtoError.OK && (Current is not null || lineEnd > lineStart))
            Fail(ProtoError.InvalidEofState, "Invalid EOF state");
        return null;
    }

    private protected abstract T? ReadStartLine(ReadOnlySpan<byte> line);

    /// <summary>Refuses noise before its line ends.</summary>
    private protected abstract void CheckBeginning(ReadOnlySpan<byte> line);

    /// <summary>Whether the message ends with its header, whatever the fields say.</summary>
    private protected virtual bool HasNoBody(T message) => false;

    private protected abstract Limit BodyLimit { get; }

    /// <summary>Decides, at the end of the fields, how the body ends when neither a length nor chunks do.</summary>
    private protected abstract BodyKind BodyWithoutLength(T message, bool codingGiven);

    private protected T? Fail(ProtoError error, string reason)
    {
        (Error, Reason) = (error, reason);
        var line = head.AsSpan(lineStart, lineEnd - lineStart).TrimEnd("\r\n"u8);
        int end = step is Step.Fields or Step.Trailer ? line.IndexOfAnyExcept(token) : line.IndexOf((byte)'?');
        Excerpt = Log.Quote(end < 0 ? line : line[..end]);
        return null;
    }

    /// <summary>Reads "HTTP/1.1".</summary>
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

    /// <summary>Moves the input up to the next line feed into the head. False while the line is not complete.</summary>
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

    /// <summary>True when the line completes the message.</summary>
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
        // A trailer must not change what has been decided about the message.
        if (step == Step.Trailer && fields.Has(name))
            return;
        if (step == Step.Fields && announced.Note(FieldTable.Find(name), value) is var (error, reason))
            Fail(error, reason);
        else
            fields.Add(name, new(head, lineStart + line.Length - line[(colon + 1)..].TrimStart(" \t"u8).Length, value.Length));
    }

    /// <summary>True when no body follows.</summary>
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

    /// <summary>Adds the body's next bytes to the message. True when they complete it.</summary>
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
        // The body is out of its chunks. Whoever passes the message on would otherwise announce some that are not there, and the
        // next peer would take the body for further messages.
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

/// <summary>How the end of a body is found.</summary>
enum BodyKind
{
    None,
    Sized,
    Chunked,
    UntilEnd,
}
