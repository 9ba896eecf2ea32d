using Engine;

namespace Kaldor;

/// <summary>What a script has noted with a task about a batch. Batches themselves tell their listeners.</summary>
[ScriptApi]
public sealed class DownloadBatchInfo
{
    public int BatchId;
    public DownloadStatus Status;
    public int Priority;
    public long DownloadedSize;
    public long TotalSize;
    public int ErrorCode;
    public string ErrorMsg = "";

    internal void CopyFrom(DownloadBatchInfo other)
    {
        BatchId = other.BatchId;
        Status = other.Status;
        Priority = other.Priority;
        DownloadedSize = other.DownloadedSize;
        TotalSize = other.TotalSize;
        ErrorCode = other.ErrorCode;
        ErrorMsg = other.ErrorMsg;
    }
}
