using System.Text;
using Engine;

namespace Tests;

/// <summary>
/// Provides assets from memory to <see cref="Resources"/> until the instance is disposed. The keys are asset paths.
/// </summary>
public sealed class TestFiles : Dictionary<string, byte[]>, IAssetResolver, IDisposable
{
    public TestFiles()
    {
        // Field initializers of a test class run before its base class can claim the main thread.
        MainThread.Claim();
        Resources.AddResolver(this);
    }

    public void Add(string path, string text) => Add(path, Encoding.UTF8.GetBytes(text));

    public Engine.Object? Resolve(string path, Type type) =>
        TryGetValue(path, out byte[]? content) ? AssetFormats.Load(path, content, type) : null;

    public void Dispose() => Resources.RemoveResolver(this);
}
