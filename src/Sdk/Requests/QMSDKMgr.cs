using UNBridgeLib;

namespace QMSDK;

/// <summary>Holds the catalogue of requests.</summary>
public sealed partial class QMSDKMgr : ServiceSingleton<QMSDKMgr>
{
    const long Timeout = 60000;

    QMSDKMgr() => UNBridge.setCallBackTimeout(Timeout);

    public MainSDK SDK { get; } = new();

    /// <summary>Hears of answers that could not be understood, and of faults in the callbacks that got them.</summary>
    public QMExeptionInterface? exceptionCallback;

    internal void Report(Exception fault)
    {
        if (exceptionCallback is { } callback)
            callback.onQMExceptionCallback(new() { exception = fault });
        else
            LogUtils.E(fault.ToString());
    }
}

public interface QMExeptionInterface
{
    void onQMExceptionCallback(QMExeption e);
}

public sealed class QMExeption
{
    public required Exception exception;
}
