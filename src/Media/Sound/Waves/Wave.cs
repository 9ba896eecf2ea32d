using System.Runtime.InteropServices;

namespace Engine.Sound;

/// <summary>An uncompressed sound in memory. The channels are stored one after another.</summary>
sealed class Wave(ReadOnlyMemory<byte> samples, int channels, int rate, bool loops) : SampleSource(channels, rate)
{
    readonly int frames = samples.Length / sizeof(short) / channels;
    long end = loops ? long.MaxValue : samples.Length / sizeof(short) / channels;

    public override long Available => end;

    public override void StopLooping(long frame)
    {
        if (end == long.MaxValue)
            end = (frame / frames + 1) * frames;
    }

    public override ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch)
    {
        var all = MemoryMarshal.Cast<byte, short>(samples.Span).Slice(channel * frames, frames);
        int first = (int)(frame % frames);
        if (first + count <= frames)
            return all.Slice(first, count);

        var rest = scratch[..count];
        for (long left = end - frame; !rest.IsEmpty && left > 0; first = 0)
        {
            int part = (int)Math.Min(Math.Min(frames - first, rest.Length), left);
            all.Slice(first, part).CopyTo(rest);
            rest = rest[part..];
            left -= part;
        }
        rest.Clear();
        return scratch[..count];
    }
}
