using Engine.Sound;

namespace Engine.Video;

/// <summary>Plays a clip once from a position to its end. Video and sound use the same clock.</summary>
sealed class Playback : IVoiceOwner, IDisposable
{
    /// <summary>
    /// The maximum difference in seconds between the clock and the sound that is corrected gradually. For larger differences the
    /// clock is set immediately.
    /// </summary>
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

    /// <param name="loudness">Returns the current volume of the left and right channel.</param>
    public Playback(VideoClip clip, ClipInfo info, double from, Func<(float Left, float Right)> loudness)
    {
        (this.from, rate, this.loudness) = (from, info.Rate, loudness);
        pictures = new(clip, info, from);
        if (info.HasSound)
            sound = new(clip, from);
    }

    public bool IsReady => pictures.IsReady && sound?.Samples.IsReady != false;

    /// <summary>Gets whether the last frame was shown for its full duration and the sound has ended.</summary>
    public bool HasEnded => isPlaying && pictures.HasEnded && clock * rate >= taken && voice is null;

    /// <summary>Gets whether at least one frame has been shown.</summary>
    public bool HasPictures => taken > 0;

    /// <summary>Gets whether the decoder has finished.</summary>
    public bool IsAllRead => pictures.IsAllRead;

    /// <summary>Gets the current position in the clip in seconds.</summary>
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

    /// <summary>Schedules the sound directly after that of another playback.</summary>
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

    /// <summary>Advances the clock by the time of a game frame. If the clip has sound, the clock follows the sound.</summary>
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

    /// <summary>Returns the frame for the current position, or null if it is unchanged.</summary>
    /// <param name="skips">Whether to skip frames whose time has passed.</param>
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
