using Engine;

namespace Kaldor;

public delegate void BatchListenerStartHandler(int batchId, KVEXResInfo[] resInfos);

/// <param name="speed">The speed in bytes per second.</param>
/// <param name="succList">The files of the batch that have been downloaded.</param>
public delegate void BatchListenerProgressHandler(
    int batchId,
    long curBytes,
    long totalBytes,
    double speed,
    KVEXResInfo[] succList
);

/// <param name="status">-3 if all files were downloaded, -2 if the batch was paused, otherwise the error code.</param>
public delegate void BatchListenerEndHandler(
    int batchId,
    KVEXResInfo[] succList,
    KVEXResInfo[] unfinishList,
    int status,
    string errorMsg
);

/// <summary>
/// Receives the events of a batch: every start, the progress up to ten times per second, and exactly one end for every start.
/// </summary>
[ScriptApi]
public sealed class BatchListener
{
    public BatchListenerStartHandler? OnBatchStartHandler;
    public BatchListenerProgressHandler? OnBatchProgressHandler;
    public BatchListenerEndHandler? OnBatchEndHandler;
}
