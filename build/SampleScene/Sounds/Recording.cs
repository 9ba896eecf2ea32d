namespace SampleScene.Sounds;

/// <summary>
/// Mixes sounds into a stereo recording. If the recording is a loop, sounds that exceed its end continue at its start.
/// </summary>
sealed class Recording(double seconds, bool isLoop = false)
{
    public const int SampleRate = 48000;

    readonly float[] left = new float[(int)Math.Round(seconds * SampleRate)];
    readonly float[] right = new float[(int)Math.Round(seconds * SampleRate)];

    public int Length => left.Length;

    /// <param name="pan">The stereo position, from -1 (left) to 1 (right).</param>
    public void Add(double time, ReadOnlySpan<float> samples, double volume, double pan = 0.0)
    {
        float l = (float)(volume * Math.Cos((pan + 1.0) * Math.PI / 4.0)),
            r = (float)(volume * Math.Sin((pan + 1.0) * Math.PI / 4.0));
        int first = (int)Math.Round(time * SampleRate);
        for (int i = 0; i < samples.Length; i++)
        {
            int index = first + i;
            if (index >= Length && !isLoop)
                return;
            left[index % Length] += samples[i] * l;
            right[index % Length] += samples[i] * r;
        }
    }

    /// <summary>Writes a normalized WAV file. Mono files only contain the left channel.</summary>
    public void Write(string path, bool isStereo = false)
    {
        float peak = Math.Max(left.Max(Math.Abs), right.Max(Math.Abs));
        float gain = (float)(0.7 * short.MaxValue / peak);
        int channels = isStereo ? 2 : 1;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var file = new BinaryWriter(File.Create(path));
        int byteCount = Length * channels * sizeof(short);
        file.Write("RIFF"u8);
        file.Write(36 + byteCount);
        file.Write("WAVEfmt "u8);
        file.Write(16);
        file.Write((short)1);
        file.Write((short)channels);
        file.Write(SampleRate);
        file.Write(SampleRate * channels * sizeof(short));
        file.Write((short)(channels * sizeof(short)));
        file.Write((short)16);
        file.Write("data"u8);
        file.Write(byteCount);
        for (int i = 0; i < Length; i++)
        {
            file.Write((short)(left[i] * gain));
            if (isStereo)
                file.Write((short)(right[i] * gain));
        }
    }

    /// <summary>Writes an Ogg Vorbis file, or a WAV file if ffmpeg fails. The path has no extension.</summary>
    public void WriteCompressed(string path)
    {
        Write(path + ".wav", isStereo: true);
        if (Ffmpeg.Run("-i", path + ".wav", "-c:a", "libvorbis", "-q:a", "5", path + ".ogg"))
            File.Delete(path + ".wav");
    }
}
