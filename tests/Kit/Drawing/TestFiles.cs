using System.Text;
using Engine;

namespace EngineTests.Rendering;

/// <summary>Assets that exist while a test runs, by their paths.</summary>
public sealed class TestFiles : Dictionary<string, string>, IAssetResolver, IDisposable
{
    public TestFiles() => Resources.AddResolver(this);

    public Engine.Object? Resolve(string path, Type type) =>
        TryGetValue(path, out string? text) ? AssetFormats.Load(path, Encoding.UTF8.GetBytes(text), type) : null;

    public void Dispose() => Resources.RemoveResolver(this);
}
