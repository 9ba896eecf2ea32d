using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine.Sound;
using SDL;

namespace Sdk.Desktop;

/// <summary>Records sound from the microphone until the object is disposed, with one channel and 16 bits per sample.</summary>
sealed class VoiceRecording : IDisposable
{
    const int SampleRate = 16000;
    const int BytesPerSecond = SampleRate * sizeof(short);

    readonly MemoryStream recordedData = new();
    SoundDevice? microphone;

    /// <summary>Starts a recording. Returns null if there is no microphone. This can take a while.</summary>
    public static VoiceRecording? Start()
    {
        var format = new SDL_AudioSpec
        {
            format = SDL_AudioFormat.SDL_AUDIO_S16LE,
            channels = 1,
            freq = SampleRate,
        };
        return SoundDevice.Open(format, isRecording: true) is { } microphone ? new() { microphone = microphone } : null;
    }

    public TimeSpan Duration => TimeSpan.FromSeconds(recordedData.Length / (double)BytesPerSecond);

    /// <summary>
    /// Stores the sound recorded since the last call and returns its peak volume from 0 to 1, or null if there is none.
    /// </summary>
    public double? ReadVolume()
    {
        if (microphone?.Read() is not { Length: > 0 } data)
            return null;
        recordedData.Write(data);
        int peak = 0;
        foreach (short sample in MemoryMarshal.Cast<byte, short>(data))
            peak = Math.Max(peak, Math.Abs((int)sample));
        return peak / 32768.0;
    }

    /// <summary>Pauses or resumes the recording.</summary>
    public void SetPaused(bool isPaused) => microphone?.Pause(isPaused);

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
        Write(header[4..], (int)recordedData.Length + 36);
        "WAVEfmt "u8.CopyTo(header[8..]);
        Write(header[16..], 16);
        Write(header[20..], 1 | 1 << 16); // PCM, one channel
        Write(header[24..], SampleRate);
        Write(header[28..], BytesPerSecond);
        Write(header[32..], sizeof(short) | 16 << 16);
        "data"u8.CopyTo(header[36..]);
        Write(header[40..], (int)recordedData.Length);

        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using FileStream file = File.Create(path);
        file.Write(header);
        recordedData.WriteTo(file);

        static void Write(Span<byte> destination, int value) => BinaryPrimitives.WriteInt32LittleEndian(destination, value);
    }
}
