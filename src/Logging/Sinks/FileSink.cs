using System.Runtime.CompilerServices;
using Microsoft.Win32.SafeHandles;

namespace Logging;

/// <summary>
/// Adds lines to the end of a file. They are gathered in memory and handed to the system when the logger flushes, or when
/// enough have come together.
/// </summary>
public class FileSink : Sink
{
    const int MostGathered = 1 << 16;

    static readonly ConditionalWeakTable<FileSink, object?> all = [];

    readonly Utf8Buffer line = new();
    readonly Utf8Buffer lines = new();
    SafeFileHandle? file;

    public FileSink(string path, bool truncate = false)
        : this() => Open(path, truncate);

    /// <summary>For a kind of sink that opens its first file itself.</summary>
    protected FileSink() => all.Add(this, null);

    /// <summary>Nobody flushes a sink that is dropped with its logger. The file's handle outlives this call.</summary>
    ~FileSink()
    {
        try
        {
            WriteOut();
        }
        catch (IOException fault)
        {
            LogFaults.Report("the last records of a file are lost", fault);
        }
    }

    /// <summary>Flushes every file of the process, whoever logs to it.</summary>
    internal static void FlushAll()
    {
        foreach (var (sink, _) in all)
        {
            try
            {
                sink.Flush();
            }
            catch (IOException fault)
            {
                LogFaults.Report("the last records of a file are lost", fault);
            }
        }
    }

    public override void Write(in LogRecord record)
    {
        lock (Gate)
        {
            line.Clear();
            Formatter.Format(record, line);
            BeforeLine(record.Utc, line.Length);
            lines.Append(line.Text);
            if (lines.Length >= MostGathered)
                WriteOut();
        }
    }

    public override void Flush()
    {
        lock (Gate)
            WriteOut();
    }

    /// <summary>The moment for going on in another file.</summary>
    protected virtual void BeforeLine(DateTime utc, int size) { }

    protected void Open(string path, bool truncate)
    {
        Close();
        file = LogFile.Open(path, truncate);
    }

    protected void Close()
    {
        WriteOut();
        file?.Dispose();
        file = null;
    }

    void WriteOut()
    {
        if (lines.Length == 0 || file is null)
            return;
        try
        {
            RandomAccess.Write(file, lines.Text, fileOffset: 0);
        }
        finally
        {
            lines.Clear();
        }
    }
}
