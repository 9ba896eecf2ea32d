using System.Runtime.CompilerServices;
using Microsoft.Win32.SafeHandles;

namespace Logging;

/// <summary>Appends lines to a file. Lines are buffered until the logger flushes or the buffer is full.</summary>
public class FileSink : Sink
{
    const int MaxBufferedSize = 1 << 16;

    static readonly ConditionalWeakTable<FileSink, object?> instances = [];

    readonly Utf8Buffer line = new();
    readonly Utf8Buffer lines = new();
    SafeFileHandle? file;

    public FileSink(string path, bool truncate = false)
        : this() => Open(path, truncate);

    /// <summary>Initializes a sink whose subclass opens the first file.</summary>
    protected FileSink() => instances.Add(this, null);

    /// <summary>
    /// Writes the remaining lines of a sink that was dropped with its logger. The file handle is still open at this time.
    /// </summary>
    ~FileSink()
    {
        try
        {
            WriteBuffer();
        }
        catch (IOException exception)
        {
            LogErrors.Report("cannot write the last records of a file", exception);
        }
    }

    /// <summary>Flushes all file sinks of the process.</summary>
    internal static void FlushAll()
    {
        foreach (var (sink, _) in instances)
        {
            try
            {
                sink.Flush();
            }
            catch (IOException exception)
            {
                LogErrors.Report("cannot write the last records of a file", exception);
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
            if (lines.Length >= MaxBufferedSize)
                WriteBuffer();
        }
    }

    public override void Flush()
    {
        lock (Gate)
            WriteBuffer();
    }

    /// <summary>Called before a line is added. Subclasses can open another file here.</summary>
    protected virtual void BeforeLine(DateTime utc, int size) { }

    protected void Open(string path, bool truncate)
    {
        Close();
        file = LogFile.Open(path, truncate);
    }

    protected void Close()
    {
        WriteBuffer();
        file?.Dispose();
        file = null;
    }

    void WriteBuffer()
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
