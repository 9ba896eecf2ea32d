using System.Runtime.InteropServices;
using NVorbis.Ogg;

namespace Engine.Sound;

/// <summary>
/// Decodes compressed sounds while they are played. Each sound has its own thread, which decodes ahead until the stream is full.
/// </summary>
static class StreamDecoder
{
    const int BlockFrames = 4096;

    /// <summary>
    /// The time in milliseconds to wait when the stream is full. It is much shorter than the duration of the buffered samples.
    /// </summary>
    const int WaitMilliseconds = 20;

    /// <summary>
    /// Starts decoding in a separate thread. If an error occurs, the sound ends with the last decoded sample.
    /// </summary>
    public static void Start(StoredWave wave, SampleStream stream, long firstFrame) =>
        new Thread(() =>
        {
            try
            {
                Decode(wave, stream, firstFrame % wave.Frames);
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
        var decodedSamples = new float[BlockFrames * wave.Channels];
        var samples = new short[BlockFrames * wave.Channels];
        do
        {
            using NVorbis.StreamDecoder reader = Open(wave);
            if (frame > 0)
                reader.SeekTo(frame);
            while (frame < wave.Frames)
            {
                if (stream.IsClosed)
                    return;
                if (stream.FreeFrames < BlockFrames)
                {
                    Thread.Sleep(WaitMilliseconds);
                    continue;
                }
                int frameCount = (int)Math.Min(BlockFrames, wave.Frames - frame);
                int count = reader.Read(decodedSamples, 0, frameCount * wave.Channels);
                if (count == 0)
                    throw new EndOfStreamException($"{wave.Frames - frame} of {wave.Frames} samples are missing.");
                for (int i = 0; i < count; i++)
                    samples[i] = (short)Math.Clamp(MathF.Round(decodedSamples[i] * 32767f), short.MinValue, short.MaxValue);
                stream.Write(samples.AsSpan(0, count));
                frame += count / wave.Channels;
            }
            frame = 0;
        } while (stream.IsLooping);
    }

    static NVorbis.StreamDecoder Open(StoredWave wave)
    {
        MemoryMarshal.TryGetArray(wave.Data, out var data);
        NVorbis.StreamDecoder? decoder = null;
        var file = new ContainerReader(new MemoryStream(data.Array!, data.Offset, data.Count, writable: false), true)
        {
            NewStreamCallback = packets => (decoder ??= new(new VorbisPackets(packets))) is not null,
        };
        if (!file.TryInit() || decoder!.Channels != wave.Channels || decoder.SampleRate != wave.Rate)
            throw new InvalidDataException("The format of the sound does not match its bank.");
        return decoder;
    }
}
