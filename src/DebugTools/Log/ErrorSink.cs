using System.Text;
using Ambrix;
using Engine;
using Logging;
using LogRecord = Logging.LogRecord;

namespace VoskEngine;

/// <summary>
/// Collects errors, which the main thread processes in the next frame. Equal errors are counted. If they continue, they are
/// processed once per second, so that ten thousand equal errors result in a single report. All of them have the log line of the
/// first one, so that the report recognizes them.
/// </summary>
/// <param name="take">Called on the main thread when there are errors to process.</param>
sealed class ErrorSink(Action take) : Sink
{
    const int MostKnown = 500;
    const int MostWaiting = 50;

    static readonly TimeSpan pause = TimeSpan.FromSeconds(1);

    readonly Dictionary<string, Error> known = [];
    readonly List<Error> waiting = [];
    int leftOut;
    bool isDue;
    bool isDueLater;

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
            bool isNew = !known.TryGetValue(key, out Error? error) || error.Level != record.Level;
            if (isNew)
            {
                if (known.Count == MostKnown)
                    known.Clear();
                known[key] = error = new(record.Level, Format(record));
            }
            // A new error is reported even if many others are repeated, and a critical error in any case, because it explains a
            // crash.
            bool wakes = isNew && !isDue;
            if (error!.Count == 0 && waiting.Count >= MostWaiting && !wakes && record.Level != XLog.Level.Critical)
            {
                leftOut++;
                return;
            }
            if (error.Count++ > 0)
                return;
            waiting.Add(error);
            if (wakes)
            {
                isDue = true;
                MainThread.Post(take);
            }
            else if (!isDue && !isDueLater)
            {
                isDueLater = true;
                Task.Delay(pause).ContinueWith(_ => MainThread.Post(take));
            }
        }
    }

    /// <summary>Returns the errors since the last call, with the number of occurrences of each.</summary>
    public (XLog.Level Level, string Line, int Count)[] Take()
    {
        lock (Gate)
        {
            var taken = waiting.Select(error => (error.Level, error.Line, error.Count)).ToList();
            if (leftOut > 0)
                taken.Add((XLog.Level.Err, "There were more errors, which are only in the log.", leftOut));
            leftOut = 0;
            waiting.ForEach(error => error.Count = 0);
            waiting.Clear();
            isDue = isDueLater = false;
            return [.. taken];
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
