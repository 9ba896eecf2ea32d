using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine.Sound;
using SDL;

namespace Sdk.Desktop;

/// <summary>Records sound from the microphone until the object is disposed, with one channel and 16 bits per sample.</summary>
sealed class VoiceRecording : IDisposable
{
    const int Rate = 16000;
    const int BytesPerSecond = Rate * sizeof(short);

    readonly MemoryStream heard = new();
    SoundDevice? microphone;

    /// <summary>Starts a recording. Returns null if there is no microphone. This can take a while.</summary>
    public static VoiceRecording? Start()
    {
        var format = new SDL_AudioSpec
        {
            format = SDL_AudioFormat.SDL_AUDIO_S16LE,
            channels = 1,
            freq = Rate,
        };
        return SoundDevice.Open(format, isRecording: true) is { } microphone ? new() { microphone = microphone } : null;
    }

    public TimeSpan Duration => TimeSpan.FromSeconds(heard.Length / (double)BytesPerSecond);

    /// <summary>
    /// Stores the sound recorded since the last call and returns its peak volume from 0 to 1, or null if there is none.
    /// </summary>
    public double? Take()
    {
        if (microphone?.Read() is not { Length: > 0 } data)
            return null;
        heard.Write(data);
        int loudest = 0;
        foreach (short sample in MemoryMarshal.Cast<byte, short>(data))
            loudest = Math.Max(loudest, Math.Abs((int)sample));
        return loudest / 32768.0;
    }

    /// <summary>Pauses or resumes the recording.</summary>
    public void Hold(bool isHeld) => microphone?.Pause(isHeld);

    /// <summary>Stops the recording. The recorded sound remains available.</summary>
    public void Dispose()
    {
        microphone?.Dispose();
        microphone = null;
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
