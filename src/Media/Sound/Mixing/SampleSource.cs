namespace Engine.Sound;

/// <summary>The samples of a sound, which the mixer's thread reads in 16 bits, each channel by itself.</summary>
abstract class SampleSource(int channels, int rate)
{
    public int Channels => channels;

    /// <summary>Frames in a second.</summary>
    public int Rate => rate;

    /// <summary>False while the first samples are still to come.</summary>
    public virtual bool IsReady => true;

    /// <summary>How many frames there are from the beginning; more may follow.</summary>
    public abstract long Available { get; }

    /// <summary>No more frames follow.</summary>
    public virtual bool IsComplete => true;

    /// <summary>Makes the round that a frame belongs to the last one.</summary>
    public abstract void StopLooping(long frame);

    /// <summary>
    /// The frames from one on, counted on through all rounds. They lie in the source's own memory, or in
    /// <paramref name="scratch"/>, with silence behind the end.
    /// </summary>
    public abstract ReadOnlySpan<short> Read(int channel, long frame, int count, Span<short> scratch);

    /// <summary>The mixer is done with what lies before a frame.</summary>
    public virtual void Release(long frame) { }

    /// <summary>Nobody reads on.</summary>
    public virtual void Close() { }
}
