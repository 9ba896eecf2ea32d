using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

public delegate void LicenseUpdateAgreedDelegate();

public delegate void PanelClosedDelegate();

public delegate void ProtocolAgreedEventHandler(bool agree);

/// <summary>Where the user agreement and the privacy policy can be read.</summary>
[ScriptApi]
public sealed class ProtocolAddressResult : CallbackResult
{
    public string? userAgreementUrl;
    public string? privacyPolicy;

    public override string ToString() =>
        $"{{code={code}, message='{message}', userAgreementUrl='{userAgreementUrl}', privacyPolicy='{privacyPolicy}'}}";
}

public sealed class ProtocolUpdateWithUIResult : CallbackResult
{
    public bool hasAgree;
}

[ScriptApi(WithoutMembers = true)]
public interface IProtocolService : IService
{
    event ProtocolAgreedEventHandler? ProtocolAgreedEvent;
    bool IsProtocolUpdated();
    void SetUserHasAgreedProtocolsUpdate();
    void ShowLicenseUpdateGuide(LicenseUpdateAgreedDelegate? callback);
    void ShowLicense(PanelClosedDelegate? panelClosedCallback);
    void SdkProtocolAddress(Action<ProtocolAddressResult>? callback);
}

/// <summary>The user agreement and the privacy policy.</summary>
[ScriptApi]
public sealed class ProtocolService : IProtocolService
{
    const string Init = "registerProtocol";
    const string SDKSetUserHasAgreedProtocolsUpdate = "setUserHasAgreedProtocolsUpdate";
    const string SDKShowLicenseUpdateGuide = "showLicenseUpdateGuide";
    const string SDKshowLicenseUpdateGuideResult = "showLicenseUpdateGuideResult";
    const string SDKShowLicensePanel = "requestShowLicense";
    const string SDKProtocolAddress = "requestProtocolAddress";

    public ProtocolService() => UNBridge.Call(Init);

    /// <summary>Nothing on this platform raises it.</summary>
    public event ProtocolAgreedEventHandler? ProtocolAgreedEvent
    {
        add { }
        remove { }
    }

    /// <summary>Whether there are new ones, to which the player has not agreed yet.</summary>
    public bool IsProtocolUpdated() => UNBridge.CallSync(SDKMethodName.SDKProtocolVersion) is true;

    public void SetUserHasAgreedProtocolsUpdate() => UNBridge.Call(SDKSetUserHasAgreedProtocolsUpdate);

    /// <summary>Asks the player to agree to the new ones.</summary>
    public void ShowLicenseUpdateGuide(LicenseUpdateAgreedDelegate? callback) =>
        EventAnswers.Call(
            SDKShowLicenseUpdateGuide,
            null,
            SDKshowLicenseUpdateGuideResult,
            QMUNCallbackHandler.For<ProtocolUpdateWithUIResult>(
                _ => InnerTools.SafeInvoke(callback is null ? null : () => callback()),
                "OnLicenseUpdateGuideCallBack:"
            )
        );

    public void ShowLicense(PanelClosedDelegate? panelClosedCallback) =>
        EventAnswers.Call(
            SDKShowLicensePanel,
            null,
            SDKResultName.SDKManagementPanelClosedResult,
            QMUNCallbackHandler.For<CallbackResult>(
                _ => InnerTools.SafeInvoke(panelClosedCallback is null ? null : () => panelClosedCallback()),
                "OnPanelClosedCallBack:"
            )
        );

    public void SdkProtocolAddress(Action<ProtocolAddressResult>? callback) =>
        UNBridge.Call(SDKProtocolAddress, null, QMUNCallbackHandler.For(callback, "OnProtocolAddressCallBack:"));
}
