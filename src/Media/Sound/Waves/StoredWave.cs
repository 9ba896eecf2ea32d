namespace Engine.Sound;

/// <summary>The samples of a sound file in a bank: uncompressed with 16 bits, or compressed as Ogg Vorbis.</summary>
public sealed record StoredWave(ReadOnlyMemory<byte> Data, int Channels, int Rate, long Frames, bool IsCompressed)
{
    public double Length => Frames / (double)Rate;

    /// <summary>
    /// Opens the samples for playing. Compressed samples are decoded from <paramref name="firstFrame"/> on; uncompressed ones
    /// can be read at any position.
    /// </summary>
    internal SampleSource Open(bool loops, long firstFrame = 0)
    {
        if (!IsCompressed)
            return new Wave(Data, Channels, Rate, loops);
        var stream = new SampleStream(Channels, Rate, loops, firstFrame);
        StreamDecoder.Start(this, stream, firstFrame);
        return stream;
    }
}
