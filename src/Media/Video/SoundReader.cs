using System.Runtime.InteropServices;
using Engine.Sound;

namespace Engine.Video;

/// <summary>Reads the sound of a clip from the decoder into a stream for the mixer, for as long as that has room.</summary>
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

    /// <summary>The mixer, or whoever else has the stream, does not want more.</summary>
    public void Dispose() => Samples.Close();

    void Run()
    {
        using var decoder = Decoder.Start(
            "ffmpeg",
            Decoder.From(from),
            clip.File,
            // Silence where there is no sound yet, or for a while: what follows would be heard too early.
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
