using Engine;
using QMSDK;

namespace QSDK;

public enum InstallPopupType
{
    None,
    Guidance,
    System,
}

public delegate void PopupAvailableEventHandler();

[ScriptApi(WithoutMembers = true)]
public interface IInstallPopupService : IService
{
    event PopupAvailableEventHandler? PopupAvailableEvent;
    void Show();
    InstallPopupType AvailablePopupType();
    void OnConfirmButtonClicked();
    void OnCloseButtonClicked();
    void OnCancelButtonClicked();
}

/// <summary>Provides access to the install popup. Scripts call <c>InstallPopup.get_Service()</c>.</summary>
[ScriptApi]
public static class InstallPopup
{
    public static IInstallPopupService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.InstallPopup, "") as IInstallPopupService;
}

/// <summary>
/// Shows a popup that offers to install the game, for players who try it in a web page. On a desktop, the popup is never
/// available.
/// </summary>
[ScriptApi]
public sealed class InstallPopupService : IInstallPopupService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public InstallPopupService() => qsdk.SdkListenToInstallPopup(() => PopupAvailableEvent?.Invoke());

    /// <summary>Raised when the popup can be shown.</summary>
    public event PopupAvailableEventHandler? PopupAvailableEvent;

    public InstallPopupType AvailablePopupType() =>
        qsdk.SdkInstallPopupType() switch
        {
            (int)InstallPopupType.Guidance => InstallPopupType.Guidance,
            (int)InstallPopupType.System => InstallPopupType.System,
            _ => InstallPopupType.None,
        };

    public void Show() => qsdk.SdkShowInstallPopup();

    public void OnConfirmButtonClicked() => qsdk.SdkConfirmInstallPopup();

    public void OnCancelButtonClicked() => qsdk.SdkCancelInstallPopup();

    public void OnCloseButtonClicked() => qsdk.SdkCloseInstallPopup();
}
