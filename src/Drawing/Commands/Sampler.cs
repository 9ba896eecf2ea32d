using System.Text;

namespace Engine.Rendering;

/// <summary>
/// A named section of work. Its recorder measures the CPU time and, if <see cref="MeasuresGpuTime"/> is true, the GPU time. In
/// debug builds, graphics debuggers show the section as a group.
/// </summary>
public sealed class Sampler
{
    static readonly Dictionary<string, Sampler> samplersByName = [];

    readonly Recorder recorder = new();

    Sampler(string name, bool measuresGpuTime)
    {
        MeasuresGpuTime = measuresGpuTime;
        Utf8Name = Encoding.UTF8.GetBytes(name + '\0');
    }

    public bool MeasuresGpuTime { get; }

    internal byte[] Utf8Name { get; }

    public static Sampler Create(string name, bool measuresGpuTime = false) => new(name, measuresGpuTime);

    public Recorder GetRecorder() => recorder;

    internal static Sampler GetShared(string name) =>
        samplersByName.TryGetValue(name, out var sampler) ? sampler : samplersByName[name] = new(name, true);
}
