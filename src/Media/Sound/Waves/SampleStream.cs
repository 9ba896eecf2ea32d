namespace Engine.Sound;

/// <summary>
/// A sound that another thread produces while it is played. The samples are in a ring buffer for a little more than half a
/// second. Neither thread ever waits for the other.
/// </summary>
/// <param name="firstFrame">The position in the sound at which the stream starts, in frames.</param>
sealed class SampleStream(int channels, int rate, bool loops = false, long firstFrame = 0) : SampleSource(channels, rate)
{
    public const int Capacity = 1 << 15;

    /// <summary>The number of frames that must be available before the sound starts.</summary>
    const int MinStartFrames = 4096;

    readonly short[] ring = new short[Capacity * channels];
    readonly long readyFrame = firstFrame + MinStartFrames;
    long writtenFrames = firstFrame;
    long releasedFrames = firstFrame;
    volatile bool isComplete;
    volatile bool isClosed;
    volatile bool isLooping = loops;

    public override bool IsReady => isComplete || AvailableFrames >= readyFrame;

    public override long AvailableFrames => Volatile.Read(ref writtenFrames);

    public override bool IsComplete => isComplete;

    /// <summary>Gets whether the producer must continue at the start when it reaches the end.</summary>
    public bool IsLooping => isLooping;

    /// <summary>Gets whether the stream is not read any more, so that the producer can stop.</summary>
    public bool IsClosed => isClosed;

    /// <summary>Gets the number of frames that can be written.</summary>
    public int FreeFrames => Capacity - (int)(writtenFrames - Volatile.Read(ref releasedFrames));

    /// <summary>Stops looping. Frames that are already in the buffer are kept, so one more iteration may follow.</summary>
    public override void StopLooping(long frame) => isLooping = false;

    public override void Close() => isClosed = true;

    public override void ReleaseBefore(long frame) => Volatile.Write(ref releasedFrames, Math.Min(frame, AvailableFrames));

    /// <summary>Writes frames with interleaved channels. There must be enough space.</summary>
    public void Write(ReadOnlySpan<short> frames)
    {
        int count = frames.Length / Channels;
        for (int channel = 0; channel < Channels; channel++)
        {
            var target = ring.AsSpan(channel * Capacity, Capacity);
            for (int i = 0, sourceIndex = channel; i < count; i++, sourceIndex += Channels)
                target[(int)(writtenFrames + i) & (Capacity - 1)] = frames[sourceIndex];
        }
        Volatile.Write(ref writtenFrames, writtenFrames + count);
    }

    public void Complete() => isComplete = true;

    public override ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch)
    {
        var channelData = ring.AsSpan(channel * Capacity, Capacity);
        int available = (int)Math.Clamp(AvailableFrames - frame, 0, count);
        int start = (int)frame & (Capacity - 1);
        if (available == count && start + count <= Capacity)
            return channelData.Slice(start, count);
        int firstLength = Math.Min(available, Capacity - start);
        channelData.Slice(start, firstLength).CopyTo(scratch);
        channelData[..(available - firstLength)].CopyTo(scratch[firstLength..]);
        scratch[available..count].Clear();
        return scratch[..count];
    }
}
