using Engine;

namespace Kaldor;

/// <summary>Has the reports of all downloads heard once a frame. It is there from the first use of the downloads on.</summary>
public sealed class DownloadLoom : MonoSingleton<DownloadLoom>
{
    public override void Update() => Reports.Run();
}
