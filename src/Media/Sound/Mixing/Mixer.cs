namespace Engine.Sound;

/// <summary>
/// Mixes all voices to a stereo signal, in blocks of about 10 ms. The mixer thread receives orders from the game and sends
/// reports through lock-free queues. It never allocates memory or waits. Every change of volume takes at least one block, which
/// avoids clicks. Only the loudest voices are audible; the others continue silently and become audible again when there are fewer
/// sounds.
/// </summary>
sealed partial class Mixer
{
    public const int Rate = 48000;
    public const int BlockFrames = 512;

    /// <summary>The maximum number of audible voices.</summary>
    const int MaxAudibleVoices = 64;
    const int MaxVoices = 1024;

    /// <summary>
    /// The maximum resampling step. It is limited by the size of <see cref="scratch"/> and the range of positions in
    /// <see cref="Resampler"/>.
    /// </summary>
    const double MaxStep = 7.9;

    /// <summary>
    /// The minimum time in seconds between the order to change to another voice and the bar at which the change happens.
    /// </summary>
    const double BarMargin = 0.1;

    readonly LockFreeQueue<Order> orders = new(4096);
    readonly LockFreeQueue<Report> reports = new(4096);
    readonly Voice[] voices = new Voice[MaxVoices];
    readonly short[] scratch = new short[(int)(BlockFrames * MaxStep) + 16];
    readonly float[] left = new float[BlockFrames];
    readonly float[] right = new float[BlockFrames];
    readonly float[] loudness = new float[MaxVoices];
    readonly Limiter limiter = new();
    Ramp masterVolume = new(1f);
    int voiceCount;
    volatile bool isSuspended;

    /// <summary>Gets or sets whether the sound is paused. It fades out and later continues at the same position.</summary>
    public bool IsSuspended
    {
        get => isSuspended;
        set => isSuspended = value;
    }

    /// <summary>Mixes the next block. The output contains the left and right samples alternately.</summary>
    public void Mix(Span<float> output)
    {
        while (orders.TryRead(out Order order))
            Execute(order);
        left.AsSpan().Clear();
        right.AsSpan().Clear();
        if (masterVolume.Target != (isSuspended ? 0f : 1f))
            masterVolume.SetTarget(isSuspended ? 0f : 1f, 0.05f);
        float previousVolume = masterVolume.Value;
        if (!masterVolume.IsSilent)
        {
            masterVolume.Advance();
            float minLoudness = GetAudibilityThreshold();
            // Voices that start in this block are at the end of the list.
            for (int i = 0; i < voiceCount; i++)
                if (!voices[i].IsDone && !voices[i].IsScheduled)
                    Mix(voices[i], minLoudness);
        }
        RemoveEndedVoices();
        limiter.Limit(left, right, previousVolume, masterVolume.Value, output);
    }

    void Mix(Voice voice, float minLoudness)
    {
        int offset = voice.StartOffset;
        voice.StartOffset = 0;
        if (voice.PauseRamp.IsSilent || !voice.Source!.IsReady)
        {
            if (voice.PendingJump is { Source.IsReady: true })
                FinishJump(voice);
            if (voice.IsStopping)
                End(voice);
            return;
        }
        if (voice.PendingJump is { Source.IsReady: true } && voice.JumpRamp.IsSilent)
            FinishJump(voice);

        SampleSource source = voice.Source;
        double step = Math.Clamp(voice.Pitch * source.Rate / Rate, 0.01, MaxStep);
        int requestedFrames = BlockFrames - offset;
        bool isComplete = source.IsComplete;
        // The last available sample can only be played when the next one is known for interpolation, unless the source is
        // complete.
        double available = Math.Max(source.AvailableFrames - (isComplete ? 0 : 1) - voice.Position, 0.0);
        int frames = available >= requestedFrames * step ? requestedFrames : (int)Math.Ceiling(available / step);

        if (voice.ChangePosition < voice.Position + frames * step)
            ChangeVoice(voice, offset + (int)Math.Max(Math.Ceiling((voice.ChangePosition - voice.Position) / step), 0.0));

        float gain = voice.FadeRamp.Value * voice.PauseRamp.Value * voice.JumpRamp.Value;
        var startGain = voice.IsNew ? GetGain(voice, gain) : voice.Gain;
        gain = voice.FadeRamp.Advance() * voice.PauseRamp.Advance() * voice.JumpRamp.Advance();
        voice.WasAudible = GetLoudness(voice) >= minLoudness;
        if (!voice.WasAudible)
            gain = 0f;
        voice.Gain = GetGain(voice, gain);
        voice.IsNew = false;
        if (frames > 0 && (startGain, voice.Gain) != ((0f, 0f), (0f, 0f)))
            Add(source, voice.Position, step, startGain, voice.Gain, offset, frames);

        Volatile.Write(ref voice.Position, voice.Position + frames * step);
        source.ReleaseBefore((long)voice.Position);
        if (voice.IsStopping && voice.FadeRamp.IsSilent)
            End(voice);
        else if (isComplete && frames < requestedFrames)
        {
            if (voice.NextAtEnd is { } next)
            {
                voice.NextAtEnd = null;
                StartSuccessor(voice, next, offset + frames);
            }
            End(voice);
        }
    }

    /// <summary>
    /// Returns the volume of a voice. If it is not finite, the voice is silent, because it would otherwise make the whole mix
    /// invalid.
    /// </summary>
    static (float Left, float Right) GetGain(Voice voice, float gain)
    {
        var (left, right) = (voice.Left * gain, voice.Right * gain);
        return float.IsFinite(left + right) ? (left, right) : (0f, 0f);
    }

    void Add(
        SampleSource source,
        double position,
        double step,
        (float L, float R) startGain,
        (float L, float R) endGain,
        int offset,
        int frames
    )
    {
        long firstFrame = (long)position;
        uint fraction = (uint)((position - firstFrame) * (1 << Resampler.FractionBits));
        uint stride = (uint)(step * (1 << Resampler.FractionBits));
        int sampleCount = (int)((fraction + (ulong)stride * (uint)(frames - 1)) >> Resampler.FractionBits) + 2;
        var samples = source.Read(0, firstFrame, sampleCount, scratch);
        var l = new Resampler.MixChannel(left.AsSpan(offset, frames), startGain.L, endGain.L);
        var r = new Resampler.MixChannel(right.AsSpan(offset, frames), startGain.R, endGain.R);
        if (source.Channels == 1)
        {
            Resampler.Add(samples, fraction, stride, l, r);
            return;
        }
        Resampler.Add(samples, fraction, stride, l);
        Resampler.Add(source.Read(1, firstFrame, sampleCount, scratch), fraction, stride, r);
    }

    /// <summary>Returns the minimum volume that a voice needs to be audible.</summary>
    float GetAudibilityThreshold()
    {
        if (voiceCount <= MaxAudibleVoices)
            return 0f;
        for (int i = 0; i < voiceCount; i++)
            loudness[i] = GetLoudness(voices[i]);
        var all = loudness.AsSpan(0, voiceCount);
        all.Sort();
        return Math.Max(all[^MaxAudibleVoices], float.Epsilon);
    }

    /// <summary>
    /// Returns the volume by which voices are selected. Voices that are already audible have a bonus, so that two voices with a
    /// similar volume do not alternate.
    /// </summary>
    static float GetLoudness(Voice voice) =>
        voice.IsDone || voice.IsScheduled || voice.PauseRamp.IsSilent
            ? 0f
            : Math.Max(voice.Left, voice.Right) * voice.FadeRamp.Value * (voice.WasAudible ? 1.2f : 1f);

    void RemoveEndedVoices()
    {
        int remaining = 0;
        for (int i = 0; i < voiceCount; i++)
        {
            Voice voice = voices[i];
            // Keep a voice whose end cannot be reported yet because the queue is full.
            if (!voice.IsDone || !reports.TryWrite(new(voice, HasEnded: true)))
                voices[remaining++] = voice;
        }
        voices.AsSpan(remaining..voiceCount).Clear();
        voiceCount = remaining;
    }
}
