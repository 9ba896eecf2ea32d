using System.Text;

namespace Pellix;

/// <summary>
/// Collects texts in one buffer while another buffer is being sent, so that writers never wait for the network. Text that a
/// thread writes during another write on the same thread is dropped.
/// </summary>
public abstract class BaseDualStream
{
    /// <summary>The size in bytes above which a buffer accepts no further text, because the consumer is too slow.</summary>
    const int MaxSize = 1 << 24;

    readonly Lock gate = new();
    readonly MemoryStream[] buffers = [new(), new()];
    readonly ThreadLocal<bool> isWriting = new();
    int writeIndex;
    bool hasText;
    bool isFull;
    bool isConsuming;

    protected BaseDualStream() => Array.ForEach(buffers, ClearBuffer);

    protected abstract void WriteString(Stream writer, string text, bool isFirst);

    protected virtual ReadOnlySpan<byte> Prefix => [];
    protected virtual ReadOnlySpan<byte> Postfix => [];

    public void Write(string message)
    {
        if (isWriting.Value)
            return;
        isWriting.Value = true;
        try
        {
            lock (gate)
            {
                if (isFull)
                    return;
                isFull = buffers[writeIndex].Length > MaxSize;
                WriteString(
                    buffers[writeIndex],
                    isFull ? "(Texts are missing here: the connection is too slow.)" : message,
                    isFirst: !hasText
                );
                hasText = true;
            }
        }
        finally
        {
            isWriting.Value = false;
        }
    }

    /// <summary>Discards the collected texts.</summary>
    public void Reset()
    {
        lock (gate)
        {
            ClearBuffer(buffers[writeIndex]);
            hasText = isFull = false;
        }
    }

    /// <summary>
    /// Passes the collected texts to a consumer. Does nothing if there are none, or if the previous texts are still being sent.
    /// </summary>
    public async Task Consume(Func<ReadOnlyMemory<byte>, Task> consumer)
    {
        MemoryStream filledBuffer;
        lock (gate)
        {
            if (!hasText || isConsuming)
                return;
            filledBuffer = buffers[writeIndex];
            writeIndex = 1 - writeIndex;
            (hasText, isFull, isConsuming) = (false, false, true);
        }
        try
        {
            filledBuffer.Write(Postfix);
            await consumer(filledBuffer.GetBuffer().AsMemory(0, (int)filledBuffer.Length)).ConfigureAwait(false);
        }
        finally
        {
            lock (gate)
            {
                ClearBuffer(filledBuffer);
                isConsuming = false;
            }
        }
    }

    void ClearBuffer(MemoryStream buffer)
    {
        buffer.SetLength(0);
        buffer.Write(Prefix);
    }
}

/// <summary>Combines log lines into one JSON message.</summary>
public sealed class JsonDualStream : BaseDualStream
{
    protected override ReadOnlySpan<byte> Prefix => """{"method":"v1.log","params": {"log":["""u8;
    protected override ReadOnlySpan<byte> Postfix => "]}}"u8;

    protected override void WriteString(Stream writer, string text, bool isFirst)
    {
        var json = new StringBuilder(text.Length + 3);
        if (!isFirst)
            json.Append(',');
        json.Append('"');
        foreach (char c in text)
        {
            _ = c switch
            {
                '\b' => json.Append(@"\b"),
                '\t' => json.Append(@"\t"),
                '\n' => json.Append(@"\n"),
                '\f' => json.Append(@"\f"),
                '\r' => json.Append(@"\r"),
                '"' or '\\' => json.Append('\\').Append(c),
                >= ' ' and <= '~' => json.Append(c),
                _ => json.Append($"\\u{(int)c:X4}"),
            };
        }
        writer.Write(Encoding.ASCII.GetBytes(json.Append('"').ToString()));
    }
}

/// <summary>Collects log lines for the debug desk while the transporter is enabled. Otherwise, lines are dropped.</summary>
public sealed class LogTransporter<T>
    where T : BaseDualStream, new()
{
    readonly T stream = new();
    volatile bool isEnabled;

    public bool IsEnabled => isEnabled;

    public void Write(string message)
    {
        if (isEnabled)
            stream.Write(message);
    }

    public void Enable()
    {
        stream.Reset();
        isEnabled = true;
    }

    public void Disable()
    {
        isEnabled = false;
        stream.Reset();
    }

    public Task Consume(Func<ReadOnlyMemory<byte>, Task> consumer) => stream.Consume(consumer);
}
