using Kaldor;

namespace VOSKKaldor;

/// <summary>One resource package that scripts download, with its downloader.</summary>
public sealed class KaldorDownloaderWrapper
{
    public KVEXDownloader downloader { get; } = new();
}
