using System.Text;

namespace Engine.Rendering;

/// <summary>
/// A name for stretches of work. Its recorder times them, on this thread and on the device; graphics debuggers show them
/// as groups in debug builds.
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

    /// <summary>The one that stands for a plain name.</summary>
    internal static Sampler Of(string name) =>
        byName.TryGetValue(name, out var sampler) ? sampler : byName[name] = new(name, true);
}
