using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Times a named stretch of work, on the device and on this thread. Nothing is measured until recording is switched on.
/// </summary>
public class NBRPProfilingSampler(string name)
{
    const float NanosecondsPerMillisecond = 1e6f;

    static readonly Dictionary<string, NBRPProfilingSampler> samplers = [];

    public string name { get; } = name;

    /// <summary>For work in command buffers.</summary>
    public Sampler sampler { get; } = Sampler.Create(name, withDeviceTime: true);

    /// <summary>For work that this thread does by itself.</summary>
    public Sampler inlineSampler { get; } = Sampler.Create("Inl_" + name);

    public bool enableRecording
    {
        set => sampler.GetRecorder().enabled = inlineSampler.GetRecorder().enabled = value;
    }

    public float gpuElapsedTime => sampler.GetRecorder().gpuElapsedNanoseconds / NanosecondsPerMillisecond;
    public int gpuSampleCount => sampler.GetRecorder().gpuSampleBlockCount;
    public float cpuElapsedTime => sampler.GetRecorder().elapsedNanoseconds / NanosecondsPerMillisecond;
    public int cpuSampleCount => sampler.GetRecorder().sampleBlockCount;
    public float inlineCpuElapsedTime => inlineSampler.GetRecorder().elapsedNanoseconds / NanosecondsPerMillisecond;
    public int inlineCpuSampleCount => inlineSampler.GetRecorder().sampleBlockCount;

    /// <summary>The sampler of that name, made when it is first asked for.</summary>
    public static NBRPProfilingSampler Get(string name) =>
        samplers.TryGetValue(name, out NBRPProfilingSampler? known) ? known : samplers[name] = new(name);

    /// <summary>The sampler that is named as the member of the enumeration; null for a value without a name.</summary>
    public static NBRPProfilingSampler? Get<TEnum>(TEnum marker)
        where TEnum : struct, Enum => NBRPTProfilingSampler<TEnum>.samples.GetValueOrDefault(marker);

    public void Begin(CommandBuffer? cmd) => cmd?.BeginSample(sampler);

    public void End(CommandBuffer? cmd) => cmd?.EndSample(sampler);
}

/// <summary>One sampler for each member of an enumeration.</summary>
static class NBRPTProfilingSampler<TEnum>
    where TEnum : struct, Enum
{
    public static readonly Dictionary<TEnum, NBRPProfilingSampler> samples = Enum.GetValues<TEnum>()
        .ToDictionary(value => value, value => new NBRPProfilingSampler(value.ToString()));
}
