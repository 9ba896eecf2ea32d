namespace Engine.Sound;

/// <summary>
/// A sound that another thread produces while it is heard: a ring of samples, a little more than half a second long. The
/// producer writes wherever there is room; neither side ever waits for the other.
/// </summary>
/// <param name="first">The number of the first frame.</param>
sealed class SampleStream(int channels, int rate, bool loops = false, long first = 0) : SampleSource(channels, rate)
{
    public const int Capacity = 1 << 15;

    /// <summary>So much must be there before the sound begins.</summary>
    const int Start = 4096;

    readonly short[] ring = new short[Capacity * channels];
    readonly long start = first + Start;
    long written = first;
    long released = first;
    volatile bool complete;
    volatile bool closed;
    volatile bool goesRound = loops;

    public override bool IsReady => complete || Available >= start;

    public override long Available => Volatile.Read(ref written);

    public override bool IsComplete => complete;

    /// <summary>Goes on from the beginning at the end.</summary>
    public bool Loops => goesRound;

    /// <summary>Nobody listens any more, so that the producer can stop.</summary>
    public bool IsClosed => closed;

    /// <summary>How many frames can be written now.</summary>
    public int Room => Capacity - (int)(written - Volatile.Read(ref released));

    /// <summary>What is there already stays, so that one more round may follow.</summary>
    public override void StopLooping(long frame) => goesRound = false;

    public override void Close() => closed = true;

    public override void Release(long frame) => Volatile.Write(ref released, Math.Min(frame, Available));

    /// <summary>Adds frames whose channels lie side by side; there must be room for them.</summary>
    public void Write(ReadOnlySpan<short> frames)
    {
        int count = frames.Length / Channels;
        for (int channel = 0; channel < Channels; channel++)
        {
            var target = ring.AsSpan(channel * Capacity, Capacity);
            for (int i = 0, from = channel; i < count; i++, from += Channels)
                target[(int)(written + i) & (Capacity - 1)] = frames[from];
        }
        Volatile.Write(ref written, written + count);
    }

    /// <summary>Nothing more follows.</summary>
    public void Complete() => complete = true;

    public override ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch)
    {
        var all = ring.AsSpan(channel * Capacity, Capacity);
        int there = (int)Math.Clamp(Available - frame, 0, count);
        int first = (int)frame & (Capacity - 1);
        if (there == count && first + count <= Capacity)
            return all.Slice(first, count);
        int part = Math.Min(there, Capacity - first);
        all.Slice(first, part).CopyTo(scratch);
        all[..(there - part)].CopyTo(scratch[part..]);
        scratch[there..count].Clear();
        return scratch[..count];
    }
}
