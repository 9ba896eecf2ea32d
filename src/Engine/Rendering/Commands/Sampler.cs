namespace Engine.Rendering;

/// <summary>
/// Times the commands between its begin and its end, on this thread and on the device. Device times arrive some frames
/// later.
/// </summary>
public sealed class Sampler
{
    Sampler(string name, bool withDeviceTime) => (Name, WithDeviceTime) = (name, withDeviceTime);

    public string Name { get; }
    public bool WithDeviceTime { get; }

    public static Sampler Create(string name, bool withDeviceTime = false) => new(name, withDeviceTime);

    public Recorder GetRecorder() => throw new NotImplementedException();
}

/// <summary>What a sampler measured over the last whole frame; measures only while enabled.</summary>
public sealed class Recorder
{
    public bool enabled { get; set; }
    public long elapsedNanoseconds { get; private set; }
    public long gpuElapsedNanoseconds { get; private set; }
    public int sampleBlockCount { get; private set; }
    public int gpuSampleBlockCount { get; private set; }
}
