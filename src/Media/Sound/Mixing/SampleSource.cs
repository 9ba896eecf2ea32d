namespace Engine.Sound;

/// <summary>
/// The base class for sources of samples, which the mixer thread reads as 16-bit values, separately for each channel.
/// </summary>
abstract class SampleSource(int channels, int rate)
{
    public int Channels => channels;

    /// <summary>Gets the number of frames per second.</summary>
    public int Rate => rate;

    /// <summary>Gets whether enough samples are available to start playing.</summary>
    public virtual bool IsReady => true;

    /// <summary>Gets the number of frames that are available, counted from the start. More frames may follow.</summary>
    public abstract long AvailableFrames { get; }

    /// <summary>Gets whether no more frames will follow.</summary>
    public virtual bool IsComplete => true;

    /// <summary>Stops looping. The loop iteration that contains the given frame becomes the last one.</summary>
    public abstract void StopLooping(long frame);

    /// <summary>
    /// Returns frames from a position that counts all loop iterations. The result is in the source's own memory or in
    /// <paramref name="scratch"/>, with silence after the end.
    /// </summary>
    public abstract ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch);

    /// <summary>Releases the frames before a position. The mixer does not read them again.</summary>
    public virtual void ReleaseBefore(long frame) { }

    /// <summary>Closes the source. It is not read any more.</summary>
    public virtual void Close() { }
}
