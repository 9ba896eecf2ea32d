using Engine;

namespace Kaldor;

/// <summary>
/// Runs the queued callbacks of all downloads in every frame. The component is created when downloads are first used.
/// </summary>
public sealed class DownloadLoom : MonoSingleton<DownloadLoom>
{
    public override void Update() => CallbackQueue.Run();
}
