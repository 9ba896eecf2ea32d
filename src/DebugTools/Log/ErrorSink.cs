using System.Text;
using Ambrix;
using Engine;
using Logging;
using LogRecord = Logging.LogRecord;

namespace VoskEngine;

/// <summary>
/// Collects errors, which the main thread processes in the next frame. Repeated errors are counted and processed about once per
/// second, so that ten thousand equal errors result in a single report. Each report contains the log line of the first of these
/// errors, so that repeated reports have the same text.
/// </summary>
/// <param name="onErrors">Called on the main thread when there are errors to process.</param>
sealed class ErrorSink(Action onErrors) : Sink
{
    const int MaxKnownErrors = 500;
    const int MaxPendingErrors = 50;

    static readonly TimeSpan repeatInterval = TimeSpan.FromSeconds(1);

    readonly Dictionary<string, Error> knownErrors = [];
    readonly List<Error> pendingErrors = [];
    int droppedCount;
    bool isPosted;
    bool isPostScheduled;

    sealed class Error(XLog.Level level, string line)
    {
        public XLog.Level Level => level;
        public string Line => line;
        public int Count;
    }

    public override void Write(in LogRecord record)
    {
        if (record.IsEcho || record.Level is not (XLog.Level.Err or XLog.Level.Critical))
            return;
        string key = Encoding.UTF8.GetString(record.Text);
        lock (Gate)
        {
            bool isNew = !knownErrors.TryGetValue(key, out Error? error) || error.Level != record.Level;
            if (isNew)
            {
                if (knownErrors.Count == MaxKnownErrors)
                    knownErrors.Clear();
                knownErrors[key] = error = new(record.Level, Format(record));
            }
            // A new error is reported even if many others are repeated, and a critical error in any case, because it explains a
            // crash.
            bool isImmediate = isNew && !isPosted;
            if (
                error!.Count == 0
                && pendingErrors.Count >= MaxPendingErrors
                && !isImmediate
                && record.Level != XLog.Level.Critical
            )
            {
                droppedCount++;
                return;
            }
            if (error.Count++ > 0)
                return;
            pendingErrors.Add(error);
            if (isImmediate)
            {
                isPosted = true;
                MainThread.Post(onErrors);
            }
            else if (!isPosted && !isPostScheduled)
            {
                isPostScheduled = true;
                Task.Delay(repeatInterval).ContinueWith(_ => MainThread.Post(onErrors));
            }
        }
    }

    /// <summary>Returns the errors since the last call, with the number of occurrences of each.</summary>
    public (XLog.Level Level, string Line, int Count)[] TakeErrors()
    {
        lock (Gate)
        {
            var result = pendingErrors.Select(error => (error.Level, error.Line, error.Count)).ToList();
            if (droppedCount > 0)
                result.Add((XLog.Level.Err, "Further errors are only in the log.", droppedCount));
            droppedCount = 0;
            pendingErrors.ForEach(error => error.Count = 0);
            pendingErrors.Clear();
            isPosted = isPostScheduled = false;
            return [.. result];
        }
    }

    string Format(in LogRecord record)
    {
        var line = Utf8Buffer.Rent();
        Formatter.Format(record, line);
        string text = Encoding.UTF8.GetString(line.Text).TrimEnd('\n');
        line.Return();
        return text;
    }
}
