using Engine;

namespace Kaldor;

/// <summary>
/// Information about a batch that scripts can store in a task. It is not updated automatically; batches report to a
/// <see cref="BatchListener"/>.
/// </summary>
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
