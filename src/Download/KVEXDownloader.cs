using Ambrix.AssetBundles;
using Engine;

namespace Kaldor;

/// <summary>Downloads resources. So far it only knows where they are to go.</summary>
[ScriptApi]
public sealed class KVEXDownloader
{
    /// <summary>The store that takes what is downloaded; null for plain files.</summary>
    public CppVirtualFileSystem? FileSystem { get; private set; }

    public void SetFileSystem(CppVirtualFileSystem? fileSystem) => FileSystem = fileSystem;
}
