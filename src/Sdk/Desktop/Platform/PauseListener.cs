using QMSDK;

namespace Sdk.Desktop;

/// <summary>Hears, until it is disposed, when the game stands still because its window is minimised, and when it goes on.</summary>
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
