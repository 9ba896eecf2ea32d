using System.Text;
using Engine;

namespace Tests;

/// <summary>Assets that exist while a test runs, by their paths.</summary>
public sealed class TestFiles : Dictionary<string, byte[]>, IAssetResolver, IDisposable
{
    public TestFiles()
    {
        // The fields of a test are made before its base class can do this.
        MainThread.Claim();
        Resources.AddResolver(this);
    }

    public void Add(string path, string text) => Add(path, Encoding.UTF8.GetBytes(text));

    public Engine.Object? Resolve(string path, Type type) =>
        TryGetValue(path, out byte[]? content) ? AssetFormats.Load(path, content, type) : null;

    public void Dispose() => Resources.RemoveResolver(this);
}
