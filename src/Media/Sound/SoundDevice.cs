using SDL;
using static SDL.SDL3;

namespace Engine.Sound;

/// <summary>What the player hears the game with.</summary>
public static class SoundDevice
{
    const string Cards = "/dev/snd";

    static readonly Lock starting = new();
    static volatile string current = "";

    /// <summary>As the system calls it; empty while there is none.</summary>
    public static string name
    {
        get => current;
        internal set => current = value;
    }

    /// <summary>Whether there is anything to play with, or to record with. SDL's sound has started then; any thread may ask.</summary>
    public static unsafe bool Exists(bool forRecording)
    {
        lock (starting)
            if (!HasBegun())
                return false;
        // Where there is no card it names one all the same, and complains on the terminal when that is opened.
        string files = forRecording ? "pcm*c" : "pcm*p";
        if (SDL_GetCurrentAudioDriver() == "alsa" && !(Directory.Exists(Cards) && Directory.GetFiles(Cards, files).Length > 0))
            return false;
        int count = 0;
        SDL_free(forRecording ? SDL_GetAudioRecordingDevices(&count) : SDL_GetAudioPlaybackDevices(&count));
        return count > 0;
    }

    static bool HasBegun()
    {
        if (SDL_WasInit(SDL_InitFlags.SDL_INIT_AUDIO) != 0)
            return true;
        bool asksServer = SDL_GetHint(SDL_HINT_AUDIO_DRIVER) is null or "" or "pulseaudio";
        return !(asksServer && PulseServer.IsWithoutDevice) && SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }
}
