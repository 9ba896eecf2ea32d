using QMSDK;

namespace Sdk.Desktop;

/// <summary>
/// Calls a function when the game pauses because its window is minimized, and when the game resumes. Dispose the listener to stop
/// this.
/// </summary>
sealed class PauseListener : QMSDKObject, IDisposable
{
    readonly Action<bool> hear;

    public PauseListener(Action<bool> hear)
    {
        this.hear = hear;
        QMSDKManager.Instance.AddObject(this);
    }

    public override void OnApplicationPause(bool pauseStatus) => hear(pauseStatus);

    public void Dispose() => QMSDKManager.Instance.RemoveObject(this);
}
