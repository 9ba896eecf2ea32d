namespace Engine.Rendering;

/// <summary>
/// The measurements of a <see cref="Sampler"/> in the last complete frame. The values are zero unless the recorder is enabled.
/// GPU times arrive a few frames late.
/// </summary>
public sealed class Recorder
{
    long elapsed,
        gpuElapsed;
    int samples,
        gpuSamples;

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

    internal void AddGpuTime(long nanoseconds)
    {
        gpuElapsed += nanoseconds;
        gpuSamples++;
    }

    internal void EndFrame()
    {
        (elapsedNanoseconds, sampleBlockCount, elapsed, samples) = (elapsed, samples, 0, 0);
        (gpuElapsedNanoseconds, gpuSampleBlockCount, gpuElapsed, gpuSamples) = (gpuElapsed, gpuSamples, 0, 0);
    }
}
