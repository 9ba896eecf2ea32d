using Engine.Sound;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>Plays a WAV file. Disposing the object stops playback.</summary>
sealed unsafe class VoicePlayback : IDisposable
{
    SoundDevice? device;

    /// <summary>
    /// Starts to play a file. Returns null if the file cannot be played or there is no playback device. This can take a while.
    /// </summary>
    public static VoicePlayback? Start(string path)
    {
        SDL_AudioSpec format;
        byte* samples;
        uint length;
        if (!SDL_LoadWAV(path, &format, &samples, &length))
            return null;
        SoundDevice? device = SoundDevice.Open(format, isRecording: false);
        device?.Write(new(samples, (int)length));
        SDL_free(samples);
        return device is null ? null : new() { device = device };
    }

    public bool IsFinished => device is null or { IsFinished: true };

    /// <summary>Pauses or resumes playback.</summary>
    public void SetPaused(bool isPaused) => device?.Pause(isPaused);

    public void Dispose()
    {
        device?.Dispose();
        device = null;
    }
}
