using System.Text;

namespace Logging;

/// <summary>
/// Calls a function on the main thread with the level and the formatted line of each record. The function may run script code,
/// and a worker thread that waits for the interpreter would block the log.
/// </summary>
public class CallbackSink(Action<Level, string>? function = null) : Sink, IRecordTarget
{
    volatile Action<Level, string>? function = function;

    /// <summary>Gets or sets the callback. If it is null, records are dropped.</summary>
    public Action<Level, string>? Function
    {
        get => function;
        set => function = value;
    }

    /// <summary>Gets whether records must be formatted for the callback.</summary>
    protected virtual bool IsListening => function is not null;

    string IRecordTarget.Name => "";

    public override void Write(in LogRecord record)
    {
        if (record.IsEcho || !IsListening)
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
                Location = default,
                Text = line.Text,
            }
        );
        line.Return();
    }

    void IRecordTarget.Receive(in LogRecord line)
    {
        try
        {
            LogCallbacks.Invoke((Sink: this, line.Level, Line: Encoding.UTF8.GetString(line.Text)), Call);
        }
        catch (Exception exception)
        {
            LogErrors.Report("log callback failed", exception);
        }
    }

    static void Call((CallbackSink Sink, Level Level, string Line) call) => call.Sink.function?.Invoke(call.Level, call.Line);
}
