using EngineTests;
using QSDK;
using Tests;
using UNBridgeLib;

namespace SdkTests;

/// <summary>Base of tests that use the bridge, with what is logged meanwhile.</summary>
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
