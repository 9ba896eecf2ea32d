namespace Engine.Sound;

/// <summary>The samples of one sound file in a bank: in 16 bits, ready to be played, or compressed as Ogg Vorbis.</summary>
public sealed record StoredWave(ReadOnlyMemory<byte> Data, int Channels, int Rate, long Frames, bool IsCompressed)
{
    public double Length => Frames / (double)Rate;

    /// <summary>The samples to play from one frame on, and where that is for them.</summary>
    internal SampleSource Open(bool loops, long from = 0)
    {
        if (!IsCompressed)
            return new Wave(Data, Channels, Rate, loops);
        var stream = new SampleStream(Channels, Rate, loops, from);
        StreamDecoder.Start(this, stream, from);
        return stream;
    }
}
