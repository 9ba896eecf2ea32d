namespace Engine.Sound;

/// <summary>
/// Reduces the volume of the mix where it would exceed the range of the device. The output is delayed by one block, so that the
/// volume is already reduced when a loud section starts. Afterwards the volume recovers slowly.
/// </summary>
sealed class Limiter
{
    const float Ceiling = 0.98f;

    /// <summary>The maximum increase of the volume per block during recovery.</summary>
    const float RecoveryStep = 0.02f;

    readonly float[] left = new float[Mixer.BlockFrames];
    readonly float[] right = new float[Mixer.BlockFrames];
    float gain = 1f;
    float allowedGain = 1f;

    /// <summary>
    /// Outputs the previous block and stores the next one. The master volume changes linearly within the next block.
    /// </summary>
    public void Limit(
        ReadOnlySpan<float> nextLeft,
        ReadOnlySpan<float> nextRight,
        float startVolume,
        float endVolume,
        Span<float> output
    )
    {
        float peak = 0f;
        for (int i = 0; i < nextLeft.Length; i++)
            peak = Math.Max(peak, Math.Max(Math.Abs(nextLeft[i]), Math.Abs(nextRight[i])));
        float nextAllowedGain = peak > Ceiling ? Ceiling / peak : 1f;
        float endGain = Math.Min(Math.Min(allowedGain, nextAllowedGain), gain + RecoveryStep);
        float step = (endGain - gain) / left.Length;
        float volume = startVolume,
            volumeStep = (endVolume - startVolume) / left.Length;
        for (int i = 0; i < left.Length; i++)
        {
            output[2 * i] = left[i] * gain;
            output[2 * i + 1] = right[i] * gain;
            gain += step;
            left[i] = nextLeft[i] * volume;
            right[i] = nextRight[i] * volume;
            volume += volumeStep;
        }
        (gain, allowedGain) = (endGain, nextAllowedGain);
    }
}
