using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine.Sound;
using NVorbis;

namespace Packer.Sound;

/// <summary>Reads the sound files of the content: WAV files with integer samples, and Ogg Vorbis.</summary>
static class SoundFile
{
    public static readonly string[] Extensions = [".wav", ".ogg"];

    /// <summary>
    /// The maximum duration in seconds of Ogg Vorbis sounds that are stored decoded. Longer ones stay compressed and are
    /// decoded during playback. WAV files are always stored decoded.
    /// </summary>
    const double MaxDecodedDuration = 10.0;

    /// <summary>The format code of integer samples.</summary>
    const int IntegerFormat = 1;

    /// <summary>The format code of files whose sample type is specified in an extended header.</summary>
    const int ExtensibleFormat = 0xFFFE;

    public static StoredWave Read(string path, byte[] file)
    {
        try
        {
            return path.EndsWith(".ogg", StringComparison.OrdinalIgnoreCase) ? ReadVorbis(file) : ReadWave(file);
        }
        catch (Exception e) when (e is InvalidDataException or ArgumentException or IndexOutOfRangeException)
        {
            throw new InvalidDataException($"{path} cannot be packed: {e.Message}");
        }
    }

    static StoredWave ReadVorbis(byte[] file)
    {
        using var reader = new VorbisReader(new MemoryStream(file));
        if (reader.Channels > 2)
            throw new InvalidDataException("The sound has more than two channels.");
        var wave = new StoredWave(file, reader.Channels, reader.SampleRate, reader.TotalSamples, IsCompressed: true);
        if (wave.Length > MaxDecodedDuration)
            return wave;
        var samples = new float[wave.Frames * wave.Channels];
        int read = 0;
        for (int count; (count = reader.ReadSamples(samples, read, samples.Length - read)) > 0; )
            read += count;
        return CreateWave(samples.AsSpan(0, read), wave.Channels, wave.Rate);
    }

    static StoredWave ReadWave(ReadOnlySpan<byte> file)
    {
        if (file.Length < 12 || !file[..4].SequenceEqual("RIFF"u8) || !file[8..12].SequenceEqual("WAVE"u8))
            throw new InvalidDataException("The file has no WAV header.");
        ReadOnlySpan<byte> format = default;
        for (var remaining = file[12..]; remaining.Length >= 8; )
        {
            var name = remaining[..4];
            // Programs that write to a pipe do not know the length of the last chunk and write the maximum value.
            int length = (int)Math.Min(BinaryPrimitives.ReadUInt32LittleEndian(remaining[4..]), remaining.Length - 8);
            var chunk = remaining.Slice(8, length);
            if (name.SequenceEqual("fmt "u8))
                format = chunk;
            if (name.SequenceEqual("data"u8))
                return ReadSamples(format, chunk);
            remaining = remaining[Math.Min(8 + length + (length & 1), remaining.Length)..];
        }
        throw new InvalidDataException("The file has no samples.");
    }

    static StoredWave ReadSamples(ReadOnlySpan<byte> format, ReadOnlySpan<byte> data)
    {
        int formatCode = BinaryPrimitives.ReadUInt16LittleEndian(format),
            channels = BinaryPrimitives.ReadUInt16LittleEndian(format[2..]),
            rate = BinaryPrimitives.ReadInt32LittleEndian(format[4..]),
            sampleSize = BinaryPrimitives.ReadUInt16LittleEndian(format[14..]) / 8;
        if (formatCode is not (IntegerFormat or ExtensibleFormat) || channels is not (1 or 2) || sampleSize is not (2 or 3))
            throw new InvalidDataException("The sound must have one or two channels of 16 or 24 bits.");
        var samples = new float[data.Length / sampleSize / channels * channels];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = BinaryPrimitives.ReadInt16LittleEndian(data[(i * sampleSize + sampleSize - 2)..]) / 32767f;
        return CreateWave(samples, channels, rate);
    }

    /// <summary>Stores the samples with 16 bits, one channel after the other.</summary>
    static StoredWave CreateWave(ReadOnlySpan<float> samples, int channels, int rate)
    {
        int frames = samples.Length / channels;
        if (frames == 0)
            throw new InvalidDataException("The sound has no samples.");
        var encoded = new short[frames * channels];
        for (int i = 0; i < encoded.Length; i++)
            encoded[i % channels * frames + i / channels] = (short)
                Math.Clamp(MathF.Round(samples[i] * 32767f), short.MinValue, short.MaxValue);
        return new(MemoryMarshal.AsBytes<short>(encoded).ToArray(), channels, rate, frames, IsCompressed: false);
    }
}
