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

    readonly FrameReader frameReader;
    readonly SoundReader? soundReader;
    readonly double startTime;
    readonly double frameRate;
    readonly Func<(float Left, float Right)> getVolume;
    Voice? voice;
    bool isPlaying;
    bool hasSoundStarted;
    double clock;
    long shownFrames;

    /// <param name="getVolume">Returns the current volume of the left and right channel.</param>
    public Playback(VideoClip clip, ClipInfo info, double startTime, Func<(float Left, float Right)> getVolume)
    {
        (this.startTime, frameRate, this.getVolume) = (startTime, info.Rate, getVolume);
        frameReader = new(clip, info, startTime);
        if (info.HasSound)
            soundReader = new(clip, startTime);
    }

    public bool IsReady => frameReader.IsReady && soundReader?.Samples.IsReady != false;

    /// <summary>Gets whether the last frame was shown for its full duration and the sound has ended.</summary>
    public bool HasEnded => isPlaying && frameReader.HasEnded && clock * frameRate >= shownFrames && voice is null;

    /// <summary>Gets whether at least one frame has been shown.</summary>
    public bool HasShownFrames => shownFrames > 0;

    /// <summary>Gets whether the decoder has finished.</summary>
    public bool IsDecoded => frameReader.IsComplete;

    /// <summary>Gets the current position in the clip in seconds.</summary>
    public double Time => startTime + Math.Max(clock, 0.0);

    public void Play()
    {
        if (isPlaying)
            return;
        isPlaying = true;
        if (voice is not null)
            SoundOutput.Mixer.Send(new(OrderKind.Resume, voice));
        else if (!hasSoundStarted)
            StartSound(OrderKind.Start, null);
    }

    /// <summary>Schedules the sound directly after that of another playback.</summary>
    public void ScheduleAfter(Playback previous)
    {
        if (previous.voice is { } leader)
            StartSound(OrderKind.StartAfter, leader);
    }

    void StartSound(OrderKind kind, Voice? leader)
    {
        hasSoundStarted = true;
        SoundOutput.Start();
        voice = soundReader is null ? null : SoundOutput.Mixer.AllocateVoice(this);
        if (voice is null)
            return;
        (voice.Left, voice.Right) = getVolume();
        SoundOutput.Mixer.Send(new(kind, voice, Leader: leader, Source: soundReader!.Samples));
    }

    public void Pause()
    {
        if (isPlaying && voice is not null)
            SoundOutput.Mixer.Send(new(OrderKind.Pause, voice));
        isPlaying = false;
    }

    /// <summary>Advances the clock by the time of a game frame. If the clip has sound, the clock follows the sound.</summary>
    public void Advance(double seconds)
    {
        if (voice is not null)
            (voice.Left, voice.Right) = getVolume();
        if (!isPlaying)
            return;
        clock += seconds;
        if (voice is null)
            return;
        double soundTime = voice.MixedSeconds - SoundOutput.Delay;
        clock = Math.Abs(soundTime - clock) > Tolerance ? soundTime : clock + (soundTime - clock) * 0.1;
    }

    /// <summary>Returns the frame for the current position, or null if there is no new frame.</summary>
    /// <param name="canSkipFrames">Whether to skip frames whose time has passed.</param>
    public byte[]? GetNextFrame(bool canSkipFrames)
    {
        byte[]? frame = null;
        while (shownFrames == 0 || shownFrames <= clock * frameRate)
        {
            if (frameReader.TakeFrame() is not { } newerFrame)
                break;
            shownFrames++;
            if (frame is not null)
                frameReader.ReleaseFrame(frame);
            frame = newerFrame;
            if (!canSkipFrames)
                break;
        }
        return frame;
    }

    public void ReleaseFrame(byte[] frame) => frameReader.ReleaseFrame(frame);

    public void Dispose()
    {
        frameReader.Dispose();
        soundReader?.Dispose();
        if (voice is not null)
            SoundOutput.Mixer.Send(new(OrderKind.Stop, voice));
    }

    public void OnVoiceStarted(Voice startedVoice) { }

    public void OnVoiceEnded(Voice endedVoice) => voice = null;
}
