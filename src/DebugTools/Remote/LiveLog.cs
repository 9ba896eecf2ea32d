using System.Text;
using Logging;
using VoskEngine;

namespace Pellix;

/// <summary>
/// Sends every line of the client's log to the debug desk while the desk requests it. Otherwise, the sink is not connected to the
/// log.
/// </summary>
sealed class LiveLog : Sink
{
    readonly LogTransporter<JsonDualStream> transporter = new();
    Logger? logger;

    public void Enable()
    {
        lock (transporter)
        {
            transporter.Enable();
            if (logger is not null || LogRegistry.Default is not { } current)
                return;
            SetPattern(LogManager.Pattern);
            logger = current;
            logger.Sinks = logger.Sinks.Add(this);
        }
    }

    public void Disable()
    {
        lock (transporter)
        {
            transporter.Disable();
            if (logger is not null)
                logger.Sinks = logger.Sinks.Remove(this);
            logger = null;
        }
    }

    public Task Consume(Func<ReadOnlyMemory<byte>, Task> consumer) => transporter.Consume(consumer);

    public override void Write(in LogRecord record)
    {
        var line = Utf8Buffer.Rent();
        lock (Gate)
            Formatter.Format(record, line);
        transporter.Write(Encoding.UTF8.GetString(line.Text).TrimEnd('\n'));
        line.Return();
    }
}
