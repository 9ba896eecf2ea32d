using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Measures the GPU and CPU time of a named section. Nothing is measured until <see cref="enableRecording"/> is set.
/// </summary>
public class NBRPProfilingSampler(string name)
{
    const float NanosecondsPerMillisecond = 1e6f;

    static readonly Dictionary<string, NBRPProfilingSampler> samplers = [];

    public string name { get; } = name;

    /// <summary>Gets the sampler for work in command buffers.</summary>
    public Sampler sampler { get; } = Sampler.Create(name, measuresGpuTime: true);

    /// <summary>Gets the sampler for work that runs directly on the calling thread.</summary>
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

    /// <summary>Returns the sampler with a name, and creates it at the first call.</summary>
    public static NBRPProfilingSampler Get(string name) =>
        samplers.TryGetValue(name, out NBRPProfilingSampler? existing) ? existing : samplers[name] = new(name);

    /// <summary>Returns the sampler for an enum member, or null if the value has no name.</summary>
    public static NBRPProfilingSampler? Get<TEnum>(TEnum marker)
        where TEnum : struct, Enum => NBRPTProfilingSampler<TEnum>.samples.GetValueOrDefault(marker);

    public void Begin(CommandBuffer? cmd) => cmd?.BeginSample(sampler);

    public void End(CommandBuffer? cmd) => cmd?.EndSample(sampler);
}

/// <summary>The samplers of an enum, one for each member.</summary>
static class NBRPTProfilingSampler<TEnum>
    where TEnum : struct, Enum
{
    public static readonly Dictionary<TEnum, NBRPProfilingSampler> samples = Enum.GetValues<TEnum>()
        .ToDictionary(value => value, value => new NBRPProfilingSampler(value.ToString()));
}
