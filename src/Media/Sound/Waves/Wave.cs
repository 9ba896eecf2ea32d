/*
 * Reads 16-bit samples directly from memory, so nothing has to be decoded. Positions keep counting
 * across repetitions: Read takes the remainder to find the place in the wave, while endFrame is
 * the total length, unlimited until StopLooping is called.
 */
using System.Runtime.InteropServices;

namespace Engine.Sound;

/// <summary>An uncompressed sound in memory. The channels are stored one after another.</summary>
sealed class Wave(ReadOnlyMemory<byte> samples, int channels, int rate, bool loops) : SampleSource(channels, rate)
{
    readonly int frames = samples.Length / sizeof(short) / channels;
    long endFrame = loops ? long.MaxValue : samples.Length / sizeof(short) / channels;

    public override long AvailableFrames => endFrame;

    public override void StopLooping(long frame)
    {
        // Ends after the current repetition: with 1000 frames, a stop at 2500 gives 3000. Later
        // calls change nothing.
        if (endFrame == long.MaxValue)
            endFrame = (frame / frames + 1) * frames;
    }

    public override ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch)
    {
        var channelData = MemoryMarshal.Cast<byte, short>(samples.Span).Slice(channel * frames, frames);
        int start = (int)(frame % frames);
        if (start + count <= frames)
            return channelData.Slice(start, count);

        var target = scratch[..count];
        // With 1000 frames, an end of 3000 and 300 frames wanted from 2900, this copies 100 and
        // leaves 200 to be cleared.
        for (long remaining = endFrame - frame; !target.IsEmpty && remaining > 0; start = 0)
        {
            int length = (int)Math.Min(Math.Min(frames - start, target.Length), remaining);
            channelData.Slice(start, length).CopyTo(target);
            target = target[length..];
            remaining -= length;
        }
        target.Clear();
        return scratch[..count];
    }
}
