using System.Text;

namespace Engine.Rendering;

/// <summary>
/// A named section of work. Its recorder measures the time on the CPU and on the GPU. In debug builds, graphics debuggers show
/// the section as a group.
/// </summary>
public sealed class Sampler
{
    static readonly Dictionary<string, Sampler> byName = [];

    readonly Recorder recorder = new();

    Sampler(string name, bool withDeviceTime)
    {
        WithDeviceTime = withDeviceTime;
        Utf8 = Encoding.UTF8.GetBytes(name + '\0');
    }

    public bool WithDeviceTime { get; }

    internal byte[] Utf8 { get; }

    public static Sampler Create(string name, bool withDeviceTime = false) => new(name, withDeviceTime);

    public Recorder GetRecorder() => recorder;

    /// <summary>Returns the shared sampler for a name.</summary>
    internal static Sampler Of(string name) =>
        byName.TryGetValue(name, out var sampler) ? sampler : byName[name] = new(name, true);
}
