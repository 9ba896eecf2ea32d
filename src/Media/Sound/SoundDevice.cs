using SDL;
using static SDL.SDL3;

namespace Engine.Sound;

/// <summary>
/// The base class for connections to the default device for playing or recording. The system may move an open connection to
/// another device.
/// </summary>
public abstract class SoundDevice : IDisposable
{
    static volatile string currentName = "";

    /// <summary>Gets the name of the current output device, or an empty string if there is none.</summary>
    public static string name
    {
        get => currentName;
        internal set => currentName = value;
    }

    /// <summary>
    /// Opens the default device, or returns null if there is none. Any thread may call this method, which can take a while. SDL
    /// never connects to PulseAudio: its driver crashes when the last device disappears, and does not reconnect to a server
    /// that restarts.
    /// </summary>
    public static SoundDevice? Open(SDL_AudioSpec format, bool isRecording)
    {
        string driver = SDL_GetHint(SDL_HINT_AUDIO_DRIVER) ?? "";
        if (driver is not ("" or "pulseaudio"))
            return SdlSoundDevice.Open(format, isRecording);
        // While the server restarts, SDL would open the sound card itself, and the server could not use the card any more.
        SoundDevice? device = PulseSoundDevice.Open(format, isRecording);
        return device is null && driver == "" && !PulseSoundDevice.HasFoundServer
            ? SdlSoundDevice.Open(format, isRecording)
            : device;
    }

    /// <summary>Gets whether the device or its server has disappeared. A lost connection stays lost.</summary>
    public abstract bool IsLost { get; }

    /// <summary>Gets the number of written bytes that have not been played yet; null if the device is lost.</summary>
    public abstract int? QueuedBytes { get; }

    /// <summary>
    /// Gets whether all written samples have been played or the device is lost. Write no more samples after using this
    /// property.
    /// </summary>
    public abstract bool IsFinished { get; }

    /// <summary>Returns the name of the device to which the system has connected the stream.</summary>
    public abstract string ReadName();

    public abstract void Write(ReadOnlySpan<byte> samples);

    /// <summary>Returns everything that was recorded since the last call.</summary>
    public abstract byte[] Read();

    public abstract void Pause(bool isPaused);

    public abstract void Dispose();
}
