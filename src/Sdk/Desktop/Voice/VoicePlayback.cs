using Engine.Sound;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>Plays a WAV file until the object is disposed.</summary>
sealed unsafe class VoicePlayback : IDisposable
{
    SDL_AudioStream* stream;

    /// <summary>
    /// Starts to play a file. Returns null if the file cannot be played or there is no playback device. This can take a while.
    /// </summary>
    public static VoicePlayback? Start(string path)
    {
        SDL_AudioSpec format;
        byte* samples;
        uint length;
        if (!SoundDevice.Exists(forRecording: false) || !SDL_LoadWAV(path, &format, &samples, &length))
            return null;
        SDL_AudioStream* stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, null, 0);
        if (stream != null)
        {
            SDL_PutAudioStreamData(stream, (nint)samples, (int)length);
            SDL_FlushAudioStream(stream);
            SDL_ResumeAudioStreamDevice(stream);
        }
        SDL_free(samples);
        return stream == null ? null : new() { stream = stream };
    }

    public bool IsOver => SDL_GetAudioStreamQueued(stream) <= 0;

    /// <summary>Pauses or resumes playback.</summary>
    public void Hold(bool isHeld) => _ = isHeld ? SDL_PauseAudioStreamDevice(stream) : SDL_ResumeAudioStreamDevice(stream);

    public void Dispose()
    {
        SDL_DestroyAudioStream(stream);
        stream = null;
    }
}
