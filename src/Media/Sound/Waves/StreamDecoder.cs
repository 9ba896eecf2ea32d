using System.Runtime.InteropServices;
using NVorbis.Ogg;

namespace Engine.Sound;

/// <summary>Decodes long sounds while they are played, as far ahead as their streams have room, each on a thread of its own.</summary>
static class StreamDecoder
{
    const int Part = 4096;

    /// <summary>In milliseconds: a small part of what a stream holds.</summary>
    const int Wait = 20;

    /// <summary>What cannot be decoded ends there.</summary>
    public static void Start(StoredWave wave, SampleStream stream, long from) =>
        new Thread(() =>
        {
            try
            {
                Decode(wave, stream, from % wave.Frames);
            }
            catch (Exception e)
            {
                Debug.LogError($"A sound cannot be decoded any further: {e.Message}");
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
            throw new InvalidDataException("It is not what its bank says.");
        return opened;
    }
}
