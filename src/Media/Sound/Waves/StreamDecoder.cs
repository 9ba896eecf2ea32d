using System.Runtime.InteropServices;
using NVorbis;

namespace Engine.Sound;

/// <summary>
/// Decodes long sounds while they are played, all of them on one thread. Each is kept as far ahead as its stream has room; what
/// cannot be decoded ends there.
/// </summary>
sealed class StreamDecoder : IDisposable
{
    const int Part = 4096;
    const int Wait = 5;

    static readonly List<StreamDecoder> added = [];
    static readonly AutoResetEvent work = new(false);
    static Thread? thread;

    readonly StoredWave wave;
    readonly SampleStream stream;
    readonly long from;
    readonly float[] decoded;
    readonly short[] samples;
    VorbisReader? reader;
    long left;

    StreamDecoder(StoredWave wave, SampleStream stream, long from)
    {
        (this.wave, this.stream, this.from) = (wave, stream, from);
        decoded = new float[Part * wave.Channels];
        samples = new short[Part * wave.Channels];
    }

    public static void Add(StoredWave wave, SampleStream stream, long from)
    {
        lock (added)
        {
            added.Add(new(wave, stream, from));
            if (thread is null)
            {
                thread = new(Run) { Name = "Sound decoder", IsBackground = true };
                thread.Start();
            }
        }
        work.Set();
    }

    static void Run()
    {
        var open = new List<StreamDecoder>();
        while (true)
        {
            lock (added)
            {
                open.AddRange(added);
                added.Clear();
            }
            for (int i = open.Count - 1; i >= 0; i--)
            {
                if (open[i].Continue())
                    continue;
                open[i].Dispose();
                open.RemoveAt(i);
            }
            work.WaitOne(open.Count > 0 ? Wait : Timeout.Infinite);
        }
    }

    /// <summary>False when there is nothing more to do.</summary>
    bool Continue()
    {
        try
        {
            reader ??= Open(from % wave.Frames);
            while (!stream.IsClosed && stream.Room >= Part)
                if (!DecodePart())
                    return false;
            return !stream.IsClosed;
        }
        catch (Exception e)
        {
            Debug.LogError($"A sound cannot be decoded any further: {e.Message}");
            stream.Complete();
            return false;
        }
    }

    bool DecodePart()
    {
        int wanted = (int)Math.Min(Part, left);
        int count = wanted == 0 ? 0 : reader!.ReadSamples(decoded, 0, wanted * wave.Channels) / wave.Channels;
        if (count > 0)
        {
            for (int i = 0; i < count * wave.Channels; i++)
                samples[i] = (short)Math.Clamp(MathF.Round(decoded[i] * 32767f), short.MinValue, short.MaxValue);
            stream.Write(samples.AsSpan(0, count * wave.Channels));
            left -= count;
            return true;
        }
        if (left > 0)
            throw new EndOfStreamException($"{left} of {wave.Frames} samples are missing.");
        if (!stream.Loops)
        {
            stream.Complete();
            return false;
        }
        reader!.Dispose();
        reader = Open(0);
        return true;
    }

    VorbisReader Open(long frame)
    {
        MemoryMarshal.TryGetArray(wave.Data, out var data);
        var opened = new VorbisReader(new MemoryStream(data.Array!, data.Offset, data.Count, writable: false));
        if (opened.Channels != wave.Channels || opened.SampleRate != wave.Rate)
            throw new InvalidDataException("It is not what its bank says.");
        if (frame > 0)
            opened.SeekTo(frame);
        left = wave.Frames - frame;
        return opened;
    }

    public void Dispose() => reader?.Dispose();
}
