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

    static string UserAgreement => Settings.Get("agreements.user", "");

    [Answers("requestProtocolAddress")]
    JsonObject Addresses() =>
        new() { ["userAgreementUrl"] = UserAgreement, ["privacyPolicy"] = Settings.Get("agreements.privacy", "") };

    [Answers("showLicenseUpdateGuide", Event = "showLicenseUpdateGuideResult")]
    JsonObject Agree() => new() { ["hasAgree"] = true };

    [Answers("requestShowLicense", Event = "requestManagementPanelClosedResult")]
    JsonObject Show()
    {
        if (UserAgreement != "")
            WebPages.Show(UserAgreement);
        return Ok;
    }

    [Answers("popupType")]
    JsonNode Invitation() => 0;

    [Answers("show", "onClickConfirm", "onClickCancel", "onClickClose")]
    void Invite() { }
}
