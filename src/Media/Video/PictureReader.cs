using System.Globalization;

namespace Engine.Video;

/// <summary>
/// Reads the decoded frames of a clip, up to <see cref="Ahead"/> in advance. If no frames are taken, reading stops and the
/// decoder waits.
/// </summary>
sealed class PictureReader : IDisposable
{
    const int Ahead = 4;

    readonly VideoClip clip;
    readonly ClipInfo info;
    readonly double from;
    readonly Queue<byte[]> read = [];
    readonly Stack<byte[]> free = [];
    readonly SemaphoreSlim room = new(Ahead);
    Decoder? decoder;
    bool disposed;
    bool complete;

    public PictureReader(VideoClip clip, ClipInfo info, double from)
    {
        (this.clip, this.info, this.from) = (clip, info, from);
        new Thread(Run) { Name = "Video", IsBackground = true }.Start();
    }

    /// <summary>Gets whether the first frame is available or the clip contains none.</summary>
    public bool IsReady
    {
        get
        {
            lock (read)
                return complete || read.Count > 0;
        }
    }

    /// <summary>Gets whether all frames have been read.</summary>
    public bool IsAllRead
    {
        get
        {
            lock (read)
                return complete;
        }
    }

    /// <summary>Gets whether all frames have been taken.</summary>
    public bool HasEnded
    {
        get
        {
            lock (read)
                return complete && read.Count == 0;
        }
    }

    /// <summary>
    /// Returns the next frame, or null if it is not available. It contains the brightness of all pixels, followed by the two
    /// color differences with half of the width and height.
    /// </summary>
    public byte[]? Take()
    {
        lock (read)
            return read.TryDequeue(out byte[]? picture) ? picture : null;
    }

    /// <summary>Returns the memory of a frame for reuse.</summary>
    public void GiveBack(byte[] picture)
    {
        lock (read)
            free.Push(picture);
        room.Release();
    }

    public void Dispose()
    {
        lock (read)
        {
            disposed = true;
            decoder?.Dispose();
        }
        room.Release();
    }

    void Run()
    {
        string rate = info.Rate.ToString("0.######", CultureInfo.InvariantCulture);
        var started = Decoder.Start(
            "ffmpeg",
            Decoder.From(from),
            clip.File,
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
        lock (read)
        {
            decoder = started;
            if (disposed)
                started?.Dispose();
        }
        try
        {
            while (started is not null && ReadOne(started.Output)) { }
        }
        catch (Exception e) when (e is IOException or ObjectDisposedException or InvalidOperationException)
        {
            // The pipe was closed.
        }
        if (started?.Complaint is { } complaint)
            Debug.LogWarning($"{clip.name}: {complaint}");
        lock (read)
            complete = true;
        started?.Dispose();
    }

    bool ReadOne(Stream pictures)
    {
        room.Wait();
        byte[]? picture;
        lock (read)
        {
            if (disposed)
                return false;
            if (!free.TryPop(out picture))
                picture = GC.AllocateUninitializedArray<byte>(SizeOf(info));
        }
        if (pictures.ReadAtLeast(picture, picture.Length, throwOnEndOfStream: false) < picture.Length)
            return false;
        lock (read)
            read.Enqueue(picture);
        return true;
    }

    static int SizeOf(ClipInfo info) => info.Width * info.Height + 2 * ((info.Width + 1) / 2) * ((info.Height + 1) / 2);
}
