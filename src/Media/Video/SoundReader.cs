using System.Runtime.InteropServices;
using Engine.Sound;

namespace Engine.Video;

/// <summary>Reads the decoded sound of a clip into a stream for the mixer.</summary>
sealed class SoundReader : IDisposable
{
    const int BlockFrames = 2048;
    const int WaitMilliseconds = 5;

    readonly VideoClip clip;
    readonly double startTime;

    public SoundReader(VideoClip clip, double startTime)
    {
        (this.clip, this.startTime) = (clip, startTime);
        new Thread(ReadSamples) { Name = "Video sound", IsBackground = true }.Start();
    }

    public SampleStream Samples { get; } = new(channels: 2, Mixer.Rate);

    /// <summary>Closes the stream, which stops the decoder.</summary>
    public void Dispose() => Samples.Close();

    void ReadSamples()
    {
        using var decoder = Decoder.Start(
            "ffmpeg",
            Decoder.GetSeekArguments(startTime),
            clip.FileHandle,
            // Fill gaps with silence, because the sound after them would otherwise be played too early.
            [
                "-map",
                "0:a:0",
                "-af",
                "aresample=async=1:first_pts=0",
                "-ac",
                "2",
                "-ar",
                $"{Mixer.Rate}",
                "-f",
                "s16le",
                "pipe:1",
            ]
        );
        var samples = new short[BlockFrames * 2];
        var bytes = MemoryMarshal.AsBytes(samples.AsSpan());
        try
        {
            while (decoder is not null && !Samples.IsClosed)
            {
                if (Samples.FreeFrames < BlockFrames)
                {
                    Thread.Sleep(WaitMilliseconds);
                    continue;
                }
                int byteCount = decoder.Output.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false);
                Samples.Write(samples.AsSpan(0, byteCount / 4 * 2));
                if (byteCount < bytes.Length)
                    break;
            }
        }
        catch (IOException)
        {
            // The pipe was closed.
        }
        Samples.Complete();
    }
}
