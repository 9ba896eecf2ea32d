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
    const int Audible = 64;
    const int MostVoices = 1024;

    /// <summary>
    /// The maximum resampling step. It is limited by the size of <see cref="scratch"/> and the range of positions in
    /// <see cref="Kernel"/>.
    /// </summary>
    const double LargestStep = 7.9;

    /// <summary>The minimum time in seconds until a bar at which another voice can start.</summary>
    const double BarMargin = 0.1;

    readonly Handover<Order> orders = new(4096);
    readonly Handover<Report> reports = new(4096);
    readonly Voice[] playing = new Voice[MostVoices];
    readonly short[] scratch = new short[(int)(BlockFrames * LargestStep) + 16];
    readonly float[] left = new float[BlockFrames];
    readonly float[] right = new float[BlockFrames];
    readonly float[] loudness = new float[MostVoices];
    readonly Limiter limiter = new();
    Ramp master = new(1f);
    int count;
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
            Carry(order);
        left.AsSpan().Clear();
        right.AsSpan().Clear();
        if (master.Target != (isSuspended ? 0f : 1f))
            master.To(isSuspended ? 0f : 1f, 0.05f);
        float before = master.Value;
        if (!master.IsOff)
        {
            master.Advance();
            float least = LeastAudible();
            // Voices that start in this block are at the end of the list.
            for (int i = 0; i < count; i++)
                if (!playing[i].IsDone && !playing[i].IsWaiting)
                    Mix(playing[i], least);
        }
        DropEnded();
        limiter.Limit(left, right, before, master.Value, output);
    }

    void Mix(Voice voice, float least)
    {
        int offset = voice.Offset;
        voice.Offset = 0;
        if (voice.Hold.IsOff || !voice.Source!.IsReady)
        {
            if (voice.Jump is { Source.IsReady: true })
                Land(voice);
            if (voice.IsStopping)
                End(voice);
            return;
        }
        if (voice.Jump is { Source.IsReady: true } && voice.Cut.IsOff)
            Land(voice);

        SampleSource source = voice.Source;
        double step = Math.Clamp(voice.Pitch * source.Rate / Rate, 0.01, LargestStep);
        int wanted = BlockFrames - offset;
        bool isComplete = source.IsComplete;
        // The last available sample can only be played when the next one is known for interpolation, unless the source is
        // complete.
        double there = Math.Max(source.Available - (isComplete ? 0 : 1) - voice.At, 0.0);
        int frames = there >= wanted * step ? wanted : (int)Math.Ceiling(there / step);

        if (voice.ChangesAt < voice.At + frames * step)
            Change(voice, offset + (int)Math.Max(Math.Ceiling((voice.ChangesAt - voice.At) / step), 0.0));

        float gain = voice.Fade.Value * voice.Hold.Value * voice.Cut.Value;
        var from = voice.IsFresh ? Wanted(voice, gain) : voice.Gain;
        gain = voice.Fade.Advance() * voice.Hold.Advance() * voice.Cut.Advance();
        voice.WasAudible = Loudness(voice) >= least;
        if (!voice.WasAudible)
            gain = 0f;
        voice.Gain = Wanted(voice, gain);
        voice.IsFresh = false;
        if (frames > 0 && (from, voice.Gain) != ((0f, 0f), (0f, 0f)))
            Add(source, voice.At, step, from, voice.Gain, offset, frames);

        Volatile.Write(ref voice.At, voice.At + frames * step);
        source.Release((long)voice.At);
        if (voice.IsStopping && voice.Fade.IsOff)
            End(voice);
        else if (isComplete && frames < wanted)
        {
            if (voice.AtEnd is { } next)
            {
                voice.AtEnd = null;
                HandOver(voice, next, offset + frames);
            }
            End(voice);
        }
    }

    /// <summary>
    /// Returns the volume of a voice. If it is not finite, the voice is silent, because it would otherwise make the whole mix
    /// invalid.
    /// </summary>
    static (float Left, float Right) Wanted(Voice voice, float gain)
    {
        var (left, right) = (voice.Left * gain, voice.Right * gain);
        return float.IsFinite(left + right) ? (left, right) : (0f, 0f);
    }

    void Add(SampleSource source, double at, double step, (float L, float R) from, (float L, float R) to, int offset, int frames)
    {
        long first = (long)at;
        uint place = (uint)((at - first) * (1 << Kernel.FractionBits));
        uint stride = (uint)(step * (1 << Kernel.FractionBits));
        int span = (int)((place + (ulong)stride * (uint)(frames - 1)) >> Kernel.FractionBits) + 2;
        var samples = source.Read(0, first, span, scratch);
        var l = new Kernel.Side(left.AsSpan(offset, frames), from.L, to.L);
        var r = new Kernel.Side(right.AsSpan(offset, frames), from.R, to.R);
        if (source.Channels == 1)
        {
            Kernel.Add(samples, place, stride, l, r);
            return;
        }
        Kernel.Add(samples, place, stride, l);
        Kernel.Add(source.Read(1, first, span, scratch), place, stride, r);
    }

    /// <summary>Returns the minimum volume that a voice needs to be audible.</summary>
    float LeastAudible()
    {
        if (count <= Audible)
            return 0f;
        for (int i = 0; i < count; i++)
            loudness[i] = Loudness(playing[i]);
        var all = loudness.AsSpan(0, count);
        all.Sort();
        return Math.Max(all[^Audible], float.Epsilon);
    }

    /// <summary>
    /// Returns the volume by which voices are selected. Audible voices have a bonus, so that two similar ones do not alternate.
    /// </summary>
    static float Loudness(Voice voice) =>
        voice.IsDone || voice.IsWaiting || voice.Hold.IsOff
            ? 0f
            : Math.Max(voice.Left, voice.Right) * voice.Fade.Value * (voice.WasAudible ? 1.2f : 1f);

    void DropEnded()
    {
        int kept = 0;
        for (int i = 0; i < count; i++)
        {
            Voice voice = playing[i];
            // Keep a voice whose end cannot be reported yet because the queue is full.
            if (!voice.IsDone || !reports.TryWrite(new(voice, HasEnded: true)))
                playing[kept++] = voice;
        }
        playing.AsSpan(kept..count).Clear();
        count = kept;
    }
}
