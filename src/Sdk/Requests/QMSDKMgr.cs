using UNBridgeLib;

namespace QMSDK;

/// <summary>Provides the shared <see cref="MainSDK"/> instance.</summary>
public sealed partial class QMSDKMgr : ServiceSingleton<QMSDKMgr>
{
    const long Timeout = 60000;

    QMSDKMgr() => UNBridge.setCallBackTimeout(Timeout);

    public MainSDK SDK { get; } = new();

    /// <summary>
    /// Receives the exceptions from answers that cannot be read and from callbacks. If it is null, they are logged.
    /// </summary>
    public QMExeptionInterface? exceptionCallback;

    internal void ReportException(Exception exception)
    {
        if (exceptionCallback is { } callback)
            callback.onQMExceptionCallback(new() { exception = exception });
        else
            LogUtils.E(exception.ToString());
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
