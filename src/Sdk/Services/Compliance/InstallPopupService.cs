using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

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

/// <summary>Scripts begin with <c>InstallPopup.get_Service()</c>.</summary>
[ScriptApi]
public static class InstallPopup
{
    public static IInstallPopupService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.InstallPopup, "") as IInstallPopupService;
}

/// <summary>Invites players who try the game in a page to install it.</summary>
[ScriptApi]
public sealed class InstallPopupService : IInstallPopupService
{
    const string Available = "kOnReceiveCanPopNoti";

    public InstallPopupService() => UNBridge.Listen(Available, new() { OnSuccess = OnPopupAvailableEvent });

    /// <summary>The invitation can be shown now.</summary>
    public event PopupAvailableEventHandler? PopupAvailableEvent;

    void OnPopupAvailableEvent(JsonNode? data) => PopupAvailableEvent?.Invoke();

    public InstallPopupType AvailablePopupType() =>
        UNBridge.CallSync("popupType", new JsonObject()) switch
        {
            (int)InstallPopupType.Guidance => InstallPopupType.Guidance,
            (int)InstallPopupType.System => InstallPopupType.System,
            _ => InstallPopupType.None,
        };

    public void Show() => UNBridge.Call("show", new JsonObject());

    public void OnConfirmButtonClicked() => UNBridge.Call("onClickConfirm", new JsonObject());

    public void OnCancelButtonClicked() => UNBridge.Call("onClickCancel", new JsonObject());

    public void OnCloseButtonClicked() => UNBridge.Call("onClickClose", new JsonObject());
}
