using Engine.Sound;

namespace Engine.Video;

/// <summary>One run through a clip, from some moment to its end: pictures and sound, and the time that both go by.</summary>
sealed class Playback : IVoiceOwner, IDisposable
{
    /// <summary>The clock is pulled towards the sound gently, and set only when it is further off than this.</summary>
    const double Tolerance = 0.03;

    readonly PictureReader pictures;
    readonly SoundReader? sound;
    readonly double from;
    readonly double rate;
    readonly Func<(float Left, float Right)> loudness;
    Voice? voice;
    bool isPlaying;
    bool hasBegun;
    double clock;
    long taken;

    /// <param name="loudness">How loud it is to be heard on each side now.</param>
    public Playback(VideoClip clip, ClipInfo info, double from, Func<(float Left, float Right)> loudness)
    {
        (this.from, rate, this.loudness) = (from, info.Rate, loudness);
        pictures = new(clip, info, from);
        if (info.HasSound)
            sound = new(clip, from);
    }

    public bool IsReady => pictures.IsReady && sound?.Samples.IsReady != false;

    /// <summary>The last picture has been shown for its time, and the sound is over.</summary>
    public bool HasEnded => isPlaying && pictures.HasEnded && clock * rate >= taken && voice is null;

    /// <summary>A picture has been there.</summary>
    public bool HasPictures => taken > 0;

    /// <summary>The decoder has nothing more to do.</summary>
    public bool IsAllRead => pictures.IsAllRead;

    /// <summary>The moment of the clip that is seen and heard now, in seconds.</summary>
    public double Time => from + Math.Max(clock, 0.0);

    public void Play()
    {
        if (isPlaying)
            return;
        isPlaying = true;
        if (voice is not null)
            SoundOutput.Mixer.Tell(new(OrderKind.Resume, voice));
        else if (!hasBegun)
            Begin(OrderKind.Start, null);
    }

    /// <summary>Begins to be heard at the very end of another run.</summary>
    public void Follow(Playback before)
    {
        if (before.voice is { } leader)
            Begin(OrderKind.StartAfter, leader);
    }

    void Begin(OrderKind how, Voice? leader)
    {
        hasBegun = true;
        SoundOutput.Start();
        voice = sound is null ? null : SoundOutput.Mixer.Take(this);
        if (voice is null)
            return;
        (voice.Left, voice.Right) = loudness();
        SoundOutput.Mixer.Tell(new(how, voice, Leader: leader, Source: sound!.Samples));
    }

    public void Pause()
    {
        if (isPlaying && voice is not null)
            SoundOutput.Mixer.Tell(new(OrderKind.Pause, voice));
        isPlaying = false;
    }

    /// <summary>Moves on by a frame of the game. Where there is sound, what is heard now decides.</summary>
    public void Advance(double seconds)
    {
        if (voice is not null)
            (voice.Left, voice.Right) = loudness();
        if (!isPlaying)
            return;
        clock += seconds;
        if (voice is null)
            return;
        double heard = voice.Seconds - SoundOutput.Delay;
        clock = Math.Abs(heard - clock) > Tolerance ? heard : clock + (heard - clock) * 0.1;
    }

    /// <summary>The picture for this moment, when it is another than the last one.</summary>
    /// <param name="skips">Leaves out those whose time has passed.</param>
    public byte[]? NextPicture(bool skips)
    {
        byte[]? latest = null;
        while (taken == 0 || taken <= clock * rate)
        {
            if (pictures.Take() is not { } next)
                break;
            taken++;
            if (latest is not null)
                pictures.GiveBack(latest);
            latest = next;
            if (!skips)
                break;
        }
        return latest;
    }

    public void GiveBack(byte[] picture) => pictures.GiveBack(picture);

    public void Dispose()
    {
        pictures.Dispose();
        sound?.Dispose();
        if (voice is not null)
            SoundOutput.Mixer.Tell(new(OrderKind.Stop, voice));
    }

    public void OnVoiceStarted(Voice started) { }

    public void OnVoiceEnded(Voice ended) => voice = null;
}
