using System.Runtime.InteropServices;
using NVorbis.Ogg;

namespace Engine.Sound;

/// <summary>
/// Decodes compressed sounds while they are played. Each sound has its own thread, which decodes ahead until the stream is full.
/// </summary>
static class StreamDecoder
{
    const int Part = 4096;

    /// <summary>The time in milliseconds to wait when the stream is full. It is much shorter than the stream.</summary>
    const int Wait = 20;

    /// <summary>Starts to decode. If an error occurs, the sound ends at this position.</summary>
    public static void Start(StoredWave wave, SampleStream stream, long from) =>
        new Thread(() =>
        {
            try
            {
                Decode(wave, stream, from % wave.Frames);
            }
            catch (Exception e)
            {
                Debug.LogError($"Cannot decode the rest of a sound: {e.Message}");
            }
            stream.Complete();
        })
        {
            Name = "Sound decoder",
            IsBackground = true,
        }.Start();

    static void Decode(StoredWave wave, SampleStream stream, long frame)
    {
        var decoded = new float[Part * wave.Channels];
        var samples = new short[Part * wave.Channels];
        do
        {
            using NVorbis.StreamDecoder reader = Open(wave);
            if (frame > 0)
                reader.SeekTo(frame);
            while (frame < wave.Frames)
            {
                if (stream.IsClosed)
                    return;
                if (stream.Room < Part)
                {
                    Thread.Sleep(Wait);
                    continue;
                }
                int wanted = (int)Math.Min(Part, wave.Frames - frame);
                int count = reader.Read(decoded, 0, wanted * wave.Channels);
                if (count == 0)
                    throw new EndOfStreamException($"{wave.Frames - frame} of {wave.Frames} samples are missing.");
                for (int i = 0; i < count; i++)
                    samples[i] = (short)Math.Clamp(MathF.Round(decoded[i] * 32767f), short.MinValue, short.MaxValue);
                stream.Write(samples.AsSpan(0, count));
                frame += count / wave.Channels;
            }
            frame = 0;
        } while (stream.Loops);
    }

    static NVorbis.StreamDecoder Open(StoredWave wave)
    {
        MemoryMarshal.TryGetArray(wave.Data, out var data);
        NVorbis.StreamDecoder? opened = null;
        var file = new ContainerReader(new MemoryStream(data.Array!, data.Offset, data.Count, writable: false), true)
        {
            NewStreamCallback = packets => (opened ??= new(new VorbisPackets(packets))) is not null,
        };
        if (!file.TryInit() || opened!.Channels != wave.Channels || opened.SampleRate != wave.Rate)
            throw new InvalidDataException("The format of the sound does not match its bank.");
        return opened;
    }
}
