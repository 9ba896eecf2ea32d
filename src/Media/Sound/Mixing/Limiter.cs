namespace Engine.Sound;

/// <summary>
/// Makes the mix quieter where it would be louder than a device can play. It puts out one block late, so that it has gone down
/// before the loud part comes, and comes back slowly.
/// </summary>
sealed class Limiter
{
    const float Ceiling = 0.98f;

    /// <summary>How much of the full volume comes back with each block.</summary>
    const float Recovery = 0.02f;

    readonly float[] left = new float[Mixer.BlockFrames];
    readonly float[] right = new float[Mixer.BlockFrames];
    float gain = 1f;
    float allowed = 1f;

    /// <summary>Takes a block, over which the volume of the whole changes evenly, and puts out the one before.</summary>
    public void Limit(ReadOnlySpan<float> nextLeft, ReadOnlySpan<float> nextRight, float from, float to, Span<float> output)
    {
        float peak = 0f;
        for (int i = 0; i < nextLeft.Length; i++)
            peak = Math.Max(peak, Math.Max(Math.Abs(nextLeft[i]), Math.Abs(nextRight[i])));
        float allowedNext = peak > Ceiling ? Ceiling / peak : 1f;
        float end = Math.Min(Math.Min(allowed, allowedNext), gain + Recovery);
        float step = (end - gain) / left.Length;
        float volume = from,
            volumeStep = (to - from) / left.Length;
        for (int i = 0; i < left.Length; i++)
        {
            output[2 * i] = left[i] * gain;
            output[2 * i + 1] = right[i] * gain;
            gain += step;
            left[i] = nextLeft[i] * volume;
            right[i] = nextRight[i] * volume;
            volume += volumeStep;
        }
        (gain, allowed) = (end, allowedNext);
    }
}
