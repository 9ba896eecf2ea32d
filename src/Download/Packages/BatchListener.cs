using Engine;

namespace Kaldor;

public delegate void BatchListenerStartHandler(int batchId, KVEXResInfo[] resInfos);

/// <param name="speed">In bytes a second.</param>
/// <param name="succList">The files of the batch that are here.</param>
public delegate void BatchListenerProgressHandler(
    int batchId,
    long curBytes,
    long totalBytes,
    double speed,
    KVEXResInfo[] succList
);

/// <param name="status">-3: all files are here; -2: the batch was paused; else the code of what went wrong.</param>
public delegate void BatchListenerEndHandler(
    int batchId,
    KVEXResInfo[] succList,
    KVEXResInfo[] unfinishList,
    int status,
    string errorMsg
);

/// <summary>
/// Who hears of a batch: of each start, of its progress ten times a second at most, and of the one end that each start has.
/// </summary>
[ScriptApi]
public sealed class BatchListener
{
    public BatchListenerStartHandler? OnBatchStartHandler;
    public BatchListenerProgressHandler? OnBatchProgressHandler;
    public BatchListenerEndHandler? OnBatchEndHandler;
}
