using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine.Sound;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>Records sound from the microphone until the object is disposed, with one channel and 16 bits per sample.</summary>
sealed unsafe class VoiceRecording : IDisposable
{
    const int Rate = 16000;
    const int BytesPerSecond = Rate * sizeof(short);

    readonly MemoryStream heard = new();
    SDL_AudioStream* stream;

    /// <summary>Starts a recording. Returns null if there is no microphone. This can take a while.</summary>
    public static VoiceRecording? Start()
    {
        if (!SoundDevice.Exists(forRecording: true))
            return null;
        var format = new SDL_AudioSpec
        {
            format = SDL_AudioFormat.SDL_AUDIO_S16LE,
            channels = 1,
            freq = Rate,
        };
        SDL_AudioStream* stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_RECORDING, &format, null, 0);
        if (stream == null)
            return null;
        SDL_ResumeAudioStreamDevice(stream);
        return new() { stream = stream };
    }

    public TimeSpan Duration => TimeSpan.FromSeconds(heard.Length / (double)BytesPerSecond);

    /// <summary>
    /// Stores the sound recorded since the last call and returns its peak volume from 0 to 1, or null if there is none.
    /// </summary>
    public double? Take()
    {
        int length = stream == null ? 0 : SDL_GetAudioStreamAvailable(stream);
        if (length <= 0)
            return null;
        var data = new byte[length];
        fixed (byte* first = data)
            length = Math.Max(SDL_GetAudioStreamData(stream, (nint)first, length), 0);
        heard.Write(data, 0, length);
        int loudest = 0;
        foreach (short sample in MemoryMarshal.Cast<byte, short>(data.AsSpan(0, length)))
            loudest = Math.Max(loudest, Math.Abs((int)sample));
        return loudest / 32768.0;
    }

    /// <summary>Pauses or resumes the recording.</summary>
    public void Hold(bool isHeld) => _ = isHeld ? SDL_PauseAudioStreamDevice(stream) : SDL_ResumeAudioStreamDevice(stream);

    /// <summary>Stops the recording. The recorded sound remains available.</summary>
    public void Dispose()
    {
        SDL_DestroyAudioStream(stream);
        stream = null;
    }

    /// <summary>Saves the recording as a WAV file.</summary>
    public void Save(string path)
    {
        Span<byte> header = stackalloc byte[44];
        "RIFF"u8.CopyTo(header);
        Write(header[4..], (int)heard.Length + 36);
        "WAVEfmt "u8.CopyTo(header[8..]);
        Write(header[16..], 16);
        Write(header[20..], 1 | 1 << 16); // PCM, one channel
        Write(header[24..], Rate);
        Write(header[28..], BytesPerSecond);
        Write(header[32..], sizeof(short) | 16 << 16);
        "data"u8.CopyTo(header[36..]);
        Write(header[40..], (int)heard.Length);

        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using FileStream file = File.Create(path);
        file.Write(header);
        heard.WriteTo(file);

        static void Write(Span<byte> to, int value) => BinaryPrimitives.WriteInt32LittleEndian(to, value);
    }
}
