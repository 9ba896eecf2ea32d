namespace Engine.Rendering;

/// <summary>
/// The measurements of a <see cref="Sampler"/> in the last complete frame. The values are zero unless the recorder is enabled.
/// GPU times arrive a few frames late.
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
