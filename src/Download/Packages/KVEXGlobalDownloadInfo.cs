using Engine;

namespace Kaldor;

/// <summary>A report about all downloads of a package. Files are given as ranges of their indices.</summary>
[ScriptApi]
public sealed class KVEXGlobalDownloadInfo
{
    public long kvexId;

    /// <summary>The <see cref="KVEXStatusEnum"/> value that determines the meaning of the other fields.</summary>
    public int what;

    /// <summary>The number of downloaded bytes. In the report that the queue is empty, the final status.</summary>
    public long curBytes;
    public long totalBytes;
    public string errorMsg = "";
    public int[] vec1 = [];
    public int[] vec2 = [];
}
