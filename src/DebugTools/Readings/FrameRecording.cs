using System.Diagnostics;
using Engine;
using Engine.Rendering;
using Logging;
using Debug = Engine.Debug;

namespace VoskEngine;

/// <summary>
/// Records the steps of each frame as trace events for the trace viewers of web browsers. The file is written in the background.
/// It can be opened even if the client was killed, because trace viewers accept a missing bracket at the end.
/// </summary>
sealed class FrameRecording
{
    const int MostGathered = 1 << 14;

    readonly Utf8Buffer events = new();
    Task<FileStream?> file;
    int collections = GC.CollectionCount(0);

    public FrameRecording(string path)
    {
        file = Task.Run(() =>
            Try(() => (FileStream?)new(path, FileMode.Create, FileAccess.Write, FileShare.Read, bufferSize: 0))
        );
        events.Append("""[{"name":"thread_name","ph":"M","pid":1,"tid":1,"args":{"name":"Main thread"}}"""u8);
        FrameTimes.Add(AddFrame);
    }

    /// <summary>Completes the file. The returned task completes when the file is closed.</summary>
    public async Task End()
    {
        FrameTimes.Remove(AddFrame);
        events.Append("\n]\n"u8);
        WriteOut();
        if (await file.ConfigureAwait(false) is { } open)
            await open.DisposeAsync().ConfigureAwait(false);
    }

    void AddFrame()
    {
        ReadOnlySpan<long> marks = FrameTimes.Marks;
        Begin("Frame", marks[0], marks[^1]);
        events.Append(",\"args\":{\"number\":"u8);
        events.AppendValue(Time.frameCount);
        events.Append("}}"u8);
        for (int part = 0; part < FrameTimes.Parts.Length; part++)
        {
            Begin(FrameTimes.Parts[part], marks[part], marks[part + 1]);
            events.Append((byte)'}');
        }
        events.Append(",\n{\"name\":\"Drawing\",\"ph\":\"C\",\"pid\":1,\"ts\":"u8);
        events.AppendValue(Microseconds(marks[^1]));
        events.Append(",\"args\":{\"draw calls\":"u8);
        events.AppendValue(FrameStatistics.drawCalls);
        events.Append(",\"set-pass calls\":"u8);
        events.AppendValue(FrameStatistics.setPassCalls);
        events.Append("}}"u8);
        if (GC.CollectionCount(0) is var count && count != collections)
        {
            collections = count;
            events.Append(",\n{\"name\":\"Garbage collection\",\"ph\":\"i\",\"s\":\"t\",\"pid\":1,\"tid\":1,\"ts\":"u8);
            events.AppendValue(Microseconds(marks[^1]));
            events.Append((byte)'}');
        }
        if (events.Length >= MostGathered)
            WriteOut();
    }

    void Begin(string name, long start, long end)
    {
        events.Append(",\n{\"name\":\""u8);
        events.Append(name);
        events.Append("\",\"ph\":\"X\",\"pid\":1,\"tid\":1,\"ts\":"u8);
        events.AppendValue(Microseconds(start));
        events.Append(",\"dur\":"u8);
        events.AppendValue(Microseconds(end) - Microseconds(start));
    }

    static long Microseconds(long mark) => (long)(mark * (1e6 / Stopwatch.Frequency));

    void WriteOut()
    {
        byte[] part = events.Text.ToArray();
        events.Clear();
        file = Append(file, part);

        static async Task<FileStream?> Append(Task<FileStream?> former, byte[] part)
        {
            FileStream? open = await former.ConfigureAwait(false);
            return Try(() =>
            {
                open?.Write(part);
                return open;
            });
        }
    }

    /// <summary>Runs a file operation. If it fails, the recording ends and the game continues.</summary>
    static FileStream? Try(Func<FileStream?> action)
    {
        try
        {
            return action();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Cannot write the recording, which ends here: {fault.Message}");
            return null;
        }
    }
}
