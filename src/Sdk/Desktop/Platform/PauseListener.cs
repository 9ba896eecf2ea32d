using QMSDK;

namespace Sdk.Desktop;

/// <summary>
/// Calls a function when the game pauses because its window is minimized, and when the game resumes. Dispose the listener to stop
/// the calls.
/// </summary>
sealed class PauseListener : QMSDKObject, IDisposable
{
    readonly Action<bool> onPause;

    public PauseListener(Action<bool> onPause)
    {
        this.onPause = onPause;
        QMSDKManager.Instance.AddObject(this);
    }

    public override void OnApplicationPause(bool pauseStatus) => onPause(pauseStatus);

    public void Dispose() => QMSDKManager.Instance.RemoveObject(this);
}
