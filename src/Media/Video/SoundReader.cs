using System.Runtime.InteropServices;
using Engine.Sound;

namespace Engine.Video;

/// <summary>Reads the decoded sound of a clip into a stream for the mixer.</summary>
sealed class SoundReader : IDisposable
{
    const int Part = 2048;
    const int Wait = 5;

    readonly VideoClip clip;
    readonly double from;

    public SoundReader(VideoClip clip, double from)
    {
        (this.clip, this.from) = (clip, from);
        new Thread(Run) { Name = "Video sound", IsBackground = true }.Start();
    }

    public SampleStream Samples { get; } = new(channels: 2, Mixer.Rate);

    /// <summary>Closes the stream, which stops the decoder.</summary>
    public void Dispose() => Samples.Close();

    void Run()
    {
        using var decoder = Decoder.Start(
            "ffmpeg",
            Decoder.From(from),
            clip.File,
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
        var samples = new short[Part * 2];
        var bytes = MemoryMarshal.AsBytes(samples.AsSpan());
        try
        {
            while (decoder is not null && !Samples.IsClosed)
            {
                if (Samples.Room < Part)
                {
                    Thread.Sleep(Wait);
                    continue;
                }
                int read = decoder.Output.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false);
                Samples.Write(samples.AsSpan(0, read / 4 * 2));
                if (read < bytes.Length)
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
