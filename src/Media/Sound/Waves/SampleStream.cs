namespace Engine.Sound;

/// <summary>
/// A sound that another thread produces while it is played. The samples are in a ring buffer for a little more than half a
/// second. Neither thread ever waits for the other.
/// </summary>
/// <param name="first">The index of the first frame.</param>
sealed class SampleStream(int channels, int rate, bool loops = false, long first = 0) : SampleSource(channels, rate)
{
    public const int Capacity = 1 << 15;

    /// <summary>The number of frames that must be available before the sound starts.</summary>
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

    /// <summary>Gets whether the producer must continue at the start when it reaches the end.</summary>
    public bool Loops => goesRound;

    /// <summary>Gets whether the stream is not read any more, so that the producer can stop.</summary>
    public bool IsClosed => closed;

    /// <summary>Gets the number of frames that can be written.</summary>
    public int Room => Capacity - (int)(written - Volatile.Read(ref released));

    /// <summary>Stops looping. Frames that are already in the buffer are kept, so one more iteration may follow.</summary>
    public override void StopLooping(long frame) => goesRound = false;

    public override void Close() => closed = true;

    public override void Release(long frame) => Volatile.Write(ref released, Math.Min(frame, Available));

    /// <summary>Writes frames with interleaved channels. There must be enough space.</summary>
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

    /// <summary>Marks the stream as complete.</summary>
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
