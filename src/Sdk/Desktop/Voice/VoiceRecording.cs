using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine.Sound;
using SDL;

namespace Sdk.Desktop;

/// <summary>What the microphone hears, until it is disposed: one channel of 16 bits.</summary>
sealed class VoiceRecording : IDisposable
{
    const int Rate = 16000;
    const int BytesPerSecond = Rate * sizeof(short);

    readonly MemoryStream heard = new();
    SoundDevice? microphone;

    /// <summary>Null when there is no microphone. Takes a while.</summary>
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

    /// <summary>Takes over what has been heard since the last time, and tells how loud it was, from 0 to 1; null when it was nothing.</summary>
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

    /// <summary>Closes the microphone for a time.</summary>
    public void Hold(bool isHeld) => microphone?.Pause(isHeld);

    /// <summary>Ends it. What has been heard stays.</summary>
    public void Dispose()
    {
        microphone?.Dispose();
        microphone = null;
    }

    /// <summary>Stores it as a WAV file.</summary>
    public void Save(string path)
    {
        Span<byte> header = stackalloc byte[44];
        "RIFF"u8.CopyTo(header);
        Write(header[4..], (int)heard.Length + 36);
        "WAVEfmt "u8.CopyTo(header[8..]);
        Write(header[16..], 16);
        Write(header[20..], 1 | 1 << 16); // plain samples, one channel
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
