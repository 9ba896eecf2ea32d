using QMSDK;

namespace QMLocation;

/// <summary>Holds the requests for where the player is.</summary>
public sealed class QMLocationMgr : ServiceSingleton<QMLocationMgr>
{
    QMLocationMgr() { }

    public BaseLocationSDK SDK { get; } = new();
}
