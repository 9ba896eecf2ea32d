namespace Engine.Rendering;

/// <summary>
/// What a sampler measured in the last whole frame; zero unless it is enabled. Device times lag behind by some frames.
/// </summary>
public sealed class Recorder
{
    long elapsed,
        deviceElapsed;
    int samples,
        deviceSamples;

    public bool enabled
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            if (value)
                GpuTimers.Recorders.Add(this);
            else
                GpuTimers.Recorders.Remove(this);
            EndFrame();
            EndFrame();
        }
    }

    public long elapsedNanoseconds { get; private set; }
    public long gpuElapsedNanoseconds { get; private set; }
    public int sampleBlockCount { get; private set; }
    public int gpuSampleBlockCount { get; private set; }

    internal void Add(long nanoseconds)
    {
        elapsed += nanoseconds;
        samples++;
    }

    internal void AddDevice(long nanoseconds)
    {
        deviceElapsed += nanoseconds;
        deviceSamples++;
    }

    internal void EndFrame()
    {
        (elapsedNanoseconds, sampleBlockCount, elapsed, samples) = (elapsed, samples, 0, 0);
        (gpuElapsedNanoseconds, gpuSampleBlockCount, deviceElapsed, deviceSamples) = (deviceElapsed, deviceSamples, 0, 0);
    }
}
