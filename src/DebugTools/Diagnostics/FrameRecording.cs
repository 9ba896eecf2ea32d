using System.Diagnostics;
using Engine;
using Engine.Rendering;
using Logging;
using Debug = Engine.Debug;

namespace VoskEngine;

/// <summary>
/// Records the duration of each step of a frame in a file for the trace viewers of web browsers. The file is written in the
/// background. It can be opened even if the client was killed, because trace viewers accept a missing bracket at the end.
/// </summary>
sealed class FrameRecording
{
    const int FlushThreshold = 1 << 14;

    readonly Utf8Buffer events = new();
    Task<FileStream?> file;
    int collectionCount = GC.CollectionCount(0);

    public FrameRecording(string path)
    {
        file = Task.Run(() =>
            RunFileOperation(() => (FileStream?)new(path, FileMode.Create, FileAccess.Write, FileShare.Read, bufferSize: 0))
        );
        events.Append("""[{"name":"thread_name","ph":"M","pid":1,"tid":1,"args":{"name":"Main thread"}}"""u8);
        FrameTimes.AddListener(AddFrame);
    }

    /// <summary>Completes the file. The returned task completes when the file is closed.</summary>
    public async Task Complete()
    {
        FrameTimes.RemoveListener(AddFrame);
        events.Append("\n]\n"u8);
        Flush();
        if (await file.ConfigureAwait(false) is { } stream)
            await stream.DisposeAsync().ConfigureAwait(false);
    }

    void AddFrame()
    {
        ReadOnlySpan<long> timestamps = FrameTimes.Timestamps;
        BeginEvent("Frame", timestamps[0], timestamps[^1]);
        events.Append(",\"args\":{\"number\":"u8);
        events.AppendValue(Time.frameCount);
        events.Append("}}"u8);
        for (int step = 0; step < FrameTimes.StepNames.Length; step++)
        {
            BeginEvent(FrameTimes.StepNames[step], timestamps[step], timestamps[step + 1]);
            events.Append((byte)'}');
        }
        events.Append(",\n{\"name\":\"Drawing\",\"ph\":\"C\",\"pid\":1,\"ts\":"u8);
        events.AppendValue(ToMicroseconds(timestamps[^1]));
        events.Append(",\"args\":{\"draw calls\":"u8);
        events.AppendValue(FrameStatistics.drawCalls);
        events.Append(",\"set-pass calls\":"u8);
        events.AppendValue(FrameStatistics.setPassCalls);
        events.Append("}}"u8);
        if (GC.CollectionCount(0) is var count && count != collectionCount)
        {
            collectionCount = count;
            events.Append(",\n{\"name\":\"Garbage collection\",\"ph\":\"i\",\"s\":\"t\",\"pid\":1,\"tid\":1,\"ts\":"u8);
            events.AppendValue(ToMicroseconds(timestamps[^1]));
            events.Append((byte)'}');
        }
        if (events.Length >= FlushThreshold)
            Flush();
    }

    void BeginEvent(string name, long start, long end)
    {
        events.Append(",\n{\"name\":\""u8);
        events.Append(name);
        events.Append("\",\"ph\":\"X\",\"pid\":1,\"tid\":1,\"ts\":"u8);
        events.AppendValue(ToMicroseconds(start));
        events.Append(",\"dur\":"u8);
        events.AppendValue(ToMicroseconds(end) - ToMicroseconds(start));
    }

    static long ToMicroseconds(long timestamp) => (long)(timestamp * (1e6 / Stopwatch.Frequency));

    void Flush()
    {
        byte[] chunk = events.Text.ToArray();
        events.Clear();
        file = Append(file, chunk);

        static async Task<FileStream?> Append(Task<FileStream?> previousWrite, byte[] chunk)
        {
            FileStream? stream = await previousWrite.ConfigureAwait(false);
            return RunFileOperation(() =>
            {
                stream?.Write(chunk);
                return stream;
            });
        }
    }

    /// <summary>Runs a file operation. If it fails, the recording ends and the game continues.</summary>
    static FileStream? RunFileOperation(Func<FileStream?> operation)
    {
        try
        {
            return operation();
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Cannot write the recording, which ends here: {exception.Message}");
            return null;
        }
    }
}
