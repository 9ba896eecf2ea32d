using Engine;

namespace Kaldor;

/// <summary>The progress of a batch.</summary>
[ScriptApi]
public struct KVEXBatchDownloadInfo
{
    public long kvexId;
    public int batchId;
    public long curBytes;
    public long totalBytes;
}
