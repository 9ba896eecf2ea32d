using EngineTests;
using QSDK;
using Tests;
using UNBridgeLib;

namespace SdkTests;

/// <summary>The base class for tests that use the bridge. It collects the messages that are logged.</summary>
public abstract class SdkTest : EngineTest
{
    protected LogCapture Log { get; } = new();

    public override void Dispose()
    {
        Log.Dispose();
        LogUtils.DEBUG = false;
        GLog.Level = QSDK.LogLevel.Info;
        base.Dispose();
    }
}
