using System.Collections.Concurrent;
using Engine;
using EngineTests;
using QSDK;
using UNBridgeLib;

namespace SdkTests;

/// <summary>Base of tests that use the bridge, with what is logged meanwhile.</summary>
public abstract class SdkTest : EngineTest
{
    protected ConcurrentQueue<string> Log { get; } = [];

    protected SdkTest() => Debug.Logged += Note;

    public override void Dispose()
    {
        Debug.Logged -= Note;
        LogUtils.DEBUG = false;
        GLog.Level = QSDK.LogLevel.Info;
        base.Dispose();
    }

    void Note(LogRecord record) => Log.Enqueue(record.message);
}
