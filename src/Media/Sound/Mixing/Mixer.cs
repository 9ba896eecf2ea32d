namespace Engine.Sound;

/// <summary>
/// Makes one stereo signal of all voices, in blocks of about 10 ms. One thread mixes; it takes what the game wants from a queue,
/// tells what has happened through another, allocates nothing and waits for nobody. Whatever changes how loud a voice is takes at
/// least a block, so that nothing clicks. The loudest voices are heard; the others go on silently and are back in their places when
/// there is room.
/// </summary>
sealed partial class Mixer
{
    public const int Rate = 48000;
    public const int BlockFrames = 512;

    /// <summary>How many voices can be heard at once.</summary>
    const int Audible = 64;
    const int MostVoices = 1024;

    /// <summary>More would not fit into <see cref="scratch"/>, nor into the places of <see cref="Kernel"/>.</summary>
    const double LargestStep = 7.9;

    /// <summary>So far ahead must a bar be for others to begin on it, in seconds.</summary>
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

    /// <summary>Everything fades out and stands still, until it goes on in the same place.</summary>
    public bool IsSuspended
    {
        get => isSuspended;
        set => isSuspended = value;
    }

    /// <summary>Mixes the next block, left and right by turns.</summary>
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
            // Those who begin in this block come to the end of the list.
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
        // A sample that is not the last one is heard together with the next.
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

    /// <summary>What has no place or no volume that is a number is silent: it would take all other sounds with it.</summary>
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

    /// <summary>How loud a voice must be to be among those that are heard.</summary>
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

    /// <summary>Who is heard keeps the place unless somebody else is clearly louder.</summary>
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
            // One whose end cannot be told yet waits here.
            if (!voice.IsDone || !reports.TryWrite(new(voice, HasEnded: true)))
                playing[kept++] = voice;
        }
        playing.AsSpan(kept..count).Clear();
        count = kept;
    }
}
