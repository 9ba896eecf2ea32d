using System.Text;

namespace Logging;

/// <summary>
/// Calls a function with the level and the formatted line of every record, always on the main thread: it may lead into
/// scripts, and a worker that waited for the interpreter would hold up the log, or the game with it.
/// </summary>
public sealed class CallbackSink(Action<Level, string>? function = null) : Sink, IRecordTarget
{
    volatile Action<Level, string>? function = function;

    // Only the main thread looks at this.
    bool isCalling;

    /// <summary>Without a function the sink drops its records.</summary>
    public Action<Level, string>? Function
    {
        get => function;
        set => function = value;
    }

    string IRecordTarget.Name => "";

    public override void Write(in LogRecord record)
    {
        if (function is null)
            return;
        var line = Utf8Buffer.Rent();
        lock (Gate)
            Formatter.Format(record, line);
        LogCallbacks.Send(
            this,
            new LogRecord
            {
                Level = record.Level,
                Utc = record.Utc,
                ThreadId = record.ThreadId,
                Logger = record.Logger,
                Place = default,
                Text = line.Text,
            }
        );
        line.Return();
    }

    void IRecordTarget.Receive(in LogRecord line)
    {
        // What the function logs itself must not call it again without end.
        if (isCalling)
            return;
        isCalling = true;
        try
        {
            function?.Invoke(line.Level, Encoding.UTF8.GetString(line.Text));
        }
        catch (Exception fault)
        {
            LogFaults.Report("a log callback failed", fault);
        }
        finally
        {
            isCalling = false;
        }
    }
}
