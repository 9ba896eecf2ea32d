using System.Text.Json.Nodes;
using Engine;

[assembly: Feature(typeof(Sdk.Desktop.Agreements))]

namespace Sdk.Desktop;

/// <summary>
/// Provides the user agreement and the privacy policy, whose addresses are in the settings. The player counts as having accepted
/// both. Popups that offer to install the client are never needed.
/// </summary>
[Raises("kOnReceiveCanPopNoti")]
sealed class Agreements : PlatformService
{
    [Answers("registerAgeGate", "registerCookie", "registerProtocol", "registerRealName", "setUserHasAgreedProtocolsUpdate")]
    void Ignore() { }

    static string UserAgreementAddress => Settings.Get("agreements.user", "");

    [Answers("requestProtocolAddress")]
    JsonObject GetAddresses() =>
        new() { ["userAgreementUrl"] = UserAgreementAddress, ["privacyPolicy"] = Settings.Get("agreements.privacy", "") };

    [Answers("showLicenseUpdateGuide", Event = "showLicenseUpdateGuideResult")]
    JsonObject ConfirmAgreement() => new() { ["hasAgree"] = true };

    [Answers("requestShowLicense", Event = "requestManagementPanelClosedResult")]
    JsonObject ShowAgreement()
    {
        if (UserAgreementAddress != "")
            WebPages.Show(UserAgreementAddress);
        return Ok;
    }

    [Answers("popupType")]
    JsonNode GetPopupType() => 0;

    [Answers("show", "onClickConfirm", "onClickCancel", "onClickClose")]
    void IgnorePopup() { }
}
