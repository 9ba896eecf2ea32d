using System.Globalization;

namespace Engine.Video;

/// <summary>
/// Reads the decoded frames of a clip, up to <see cref="MaxQueuedFrames"/> in advance. If no frames are taken, reading stops
/// and the decoder waits.
/// </summary>
sealed class FrameReader : IDisposable
{
    const int MaxQueuedFrames = 4;

    readonly VideoClip clip;
    readonly ClipInfo info;
    readonly double startTime;
    readonly Queue<byte[]> frames = [];
    readonly Stack<byte[]> freeBuffers = [];
    readonly SemaphoreSlim freeSlots = new(MaxQueuedFrames);
    Decoder? decoder;
    bool isDisposed;
    bool isComplete;

    public FrameReader(VideoClip clip, ClipInfo info, double startTime)
    {
        (this.clip, this.info, this.startTime) = (clip, info, startTime);
        new Thread(ReadFrames) { Name = "Video", IsBackground = true }.Start();
    }

    /// <summary>Gets whether the first frame is available or the clip contains none.</summary>
    public bool IsReady
    {
        get
        {
            lock (frames)
                return isComplete || frames.Count > 0;
        }
    }

    public bool IsComplete
    {
        get
        {
            lock (frames)
                return isComplete;
        }
    }

    /// <summary>Gets whether all frames have been taken.</summary>
    public bool HasEnded
    {
        get
        {
            lock (frames)
                return isComplete && frames.Count == 0;
        }
    }

    /// <summary>
    /// Returns the next frame, or null if it is not available. It contains the brightness of all pixels, followed by the two
    /// color differences with half of the width and height.
    /// </summary>
    public byte[]? TakeFrame()
    {
        lock (frames)
            return frames.TryDequeue(out byte[]? frame) ? frame : null;
    }

    /// <summary>Returns the memory of a frame for reuse.</summary>
    public void ReleaseFrame(byte[] frame)
    {
        lock (frames)
            freeBuffers.Push(frame);
        freeSlots.Release();
    }

    public void Dispose()
    {
        lock (frames)
        {
            isDisposed = true;
            decoder?.Dispose();
        }
        freeSlots.Release();
    }

    void ReadFrames()
    {
        string rate = info.Rate.ToString("0.######", CultureInfo.InvariantCulture);
        var newDecoder = Decoder.Start(
            "ffmpeg",
            Decoder.GetSeekArguments(startTime),
            clip.FileHandle,
            [
                "-map",
                "0:v:0",
                "-vf",
                // The fps filter repeats the last frame, which would otherwise not be shown for its full duration.
                $"fps={rate},scale={info.Width}:{info.Height}:out_range=tv,format=yuv420p",
                "-fps_mode",
                "cfr",
                "-r",
                rate,
                "-f",
                "rawvideo",
                "pipe:1",
            ]
        );
        lock (frames)
        {
            decoder = newDecoder;
            if (isDisposed)
                newDecoder?.Dispose();
        }
        try
        {
            while (newDecoder is not null && ReadFrame(newDecoder.Output)) { }
        }
        catch (Exception e) when (e is IOException or ObjectDisposedException or InvalidOperationException)
        {
            // The pipe was closed.
        }
        if (newDecoder?.ErrorMessage is { } errorMessage)
            Debug.LogWarning($"{clip.name}: {errorMessage}");
        lock (frames)
            isComplete = true;
        newDecoder?.Dispose();
    }

    bool ReadFrame(Stream stream)
    {
        freeSlots.Wait();
        byte[]? frame;
        lock (frames)
        {
            if (isDisposed)
                return false;
            if (!freeBuffers.TryPop(out frame))
                frame = GC.AllocateUninitializedArray<byte>(GetFrameSize(info));
        }
        if (stream.ReadAtLeast(frame, frame.Length, throwOnEndOfStream: false) < frame.Length)
            return false;
        lock (frames)
            frames.Enqueue(frame);
        return true;
    }

    static int GetFrameSize(ClipInfo info) => info.Width * info.Height + 2 * ((info.Width + 1) / 2) * ((info.Height + 1) / 2);
}
