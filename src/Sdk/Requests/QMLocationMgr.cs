using QMSDK;

namespace QMLocation;

/// <summary>Provides the shared <see cref="BaseLocationSDK"/> instance.</summary>
public sealed class QMLocationMgr : ServiceSingleton<QMLocationMgr>
{
    QMLocationMgr() { }

    public BaseLocationSDK SDK { get; } = new();
}
