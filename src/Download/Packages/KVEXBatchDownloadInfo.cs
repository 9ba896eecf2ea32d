using Engine;

namespace Kaldor;

/// <summary>How far a batch is.</summary>
[ScriptApi]
public struct KVEXBatchDownloadInfo
{
    public long kvexId;
    public int batchId;
    public long curBytes;
    public long totalBytes;
}
