using Engine;
using Kaldor;

namespace VOSKKaldor;

/// <summary>One resource package that scripts download, with its downloader.</summary>
[ScriptApi]
public sealed class KaldorDownloaderWrapper
{
    public KVEXDownloader downloader { get; } = new();
}
