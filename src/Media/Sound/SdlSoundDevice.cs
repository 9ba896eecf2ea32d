/*
 * Plays or records through one SDL audio stream, which converts between the caller's format and
 * the device's. Open initializes SDL audio, checks that a device exists and starts the stream;
 * Write and Read then move bytes through it. IsLost repeats the existence check for the same
 * direction and does not look at the stream.
 */
using SDL;
using static SDL.SDL3;

namespace Engine.Sound;

/// <summary>A sound device that is accessed through SDL, such as a sound card without a sound server.</summary>
sealed unsafe class SdlSoundDevice : SoundDevice
{
    const string CardDirectory = "/dev/snd";

    /// <summary>
    /// Makes the check and the initialization one step, because several threads may call Open.
    /// </summary>
    static readonly Lock gate = new();

    readonly SDL_AudioStream* stream;
    readonly bool isRecording;

    SdlSoundDevice(SDL_AudioStream* stream, bool isRecording)
    {
        this.stream = stream;
        this.isRecording = isRecording;
    }

    public static new SdlSoundDevice? Open(SDL_AudioSpec format, bool isRecording)
    {
        lock (gate)
            if (SDL_WasInit(SDL_InitFlags.SDL_INIT_AUDIO) == 0 && !SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO))
                return null;
        if (!Exists(isRecording))
            return null;
        // SDL reads this hint while opening a device, so it must be set first.
        SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, Mixer.BlockFrames.ToString());
        SDL_AudioStream* stream = SDL_OpenAudioDeviceStream(
            isRecording ? SDL_AUDIO_DEVICE_DEFAULT_RECORDING : SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK,
            &format,
            null,
            0
        );
        if (stream == null)
            return null;
        // SDL opens the device paused; without this call, nothing would be played or recorded.
        SDL_ResumeAudioStreamDevice(stream);
        return new(stream, isRecording);
    }

    static bool Exists(bool isRecording)
    {
        // SDL lists a default ALSA device even without a sound card, and ALSA prints errors when that device is opened.
        string files = isRecording ? "pcm*c" : "pcm*p";
        if (
            SDL_GetCurrentAudioDriver() == "alsa"
            && !(Directory.Exists(CardDirectory) && Directory.GetFiles(CardDirectory, files).Length > 0)
        )
            return false;
        int count = 0;
        // Only the count matters, but the caller owns the returned list and must free it. On
        // failure, the count stays 0.
        SDL_free(isRecording ? SDL_GetAudioRecordingDevices(&count) : SDL_GetAudioPlaybackDevices(&count));
        return count > 0;
    }

    public override bool IsLost => !Exists(isRecording);

    /// <summary>
    /// SDL returns -1 on failure, which becomes 0 here, so IsFinished is then true.
    /// </summary>
    public override int? QueuedBytes => Math.Max(SDL_GetAudioStreamQueued(stream), 0);

    public override bool IsFinished
    {
        get
        {
            // Makes SDL convert the samples it still holds back for resampling, which could
            // otherwise stay queued.
            SDL_FlushAudioStream(stream);
            return QueuedBytes == 0;
        }
    }

    public override string ReadName() => SDL_GetAudioDeviceName(SDL_GetAudioStreamDevice(stream)) ?? "";

    public override void Write(ReadOnlySpan<byte> samples)
    {
        fixed (byte* first = samples)
            SDL_PutAudioStreamData(stream, (nint)first, samples.Length);
    }

    public override byte[] Read()
    {
        var samples = new byte[Math.Max(SDL_GetAudioStreamAvailable(stream), 0)];
        int length;
        fixed (byte* first = samples)
            length = SDL_GetAudioStreamData(stream, (nint)first, samples.Length);
        return samples[..Math.Max(length, 0)];
    }

    public override void Pause(bool isPaused) =>
        _ = isPaused ? SDL_PauseAudioStreamDevice(stream) : SDL_ResumeAudioStreamDevice(stream);

    public override void Dispose() => SDL_DestroyAudioStream(stream);
}
