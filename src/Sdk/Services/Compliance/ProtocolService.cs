using Engine;
using QMSDK;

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
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public ProtocolService() => qsdk.SdkRegister("Protocol");

    /// <summary>Nothing on this platform raises it.</summary>
    public event ProtocolAgreedEventHandler? ProtocolAgreedEvent
    {
        add { }
        remove { }
    }

    /// <summary>Whether there are new ones, to which the player has not agreed yet.</summary>
    public bool IsProtocolUpdated() => qsdk.SdkIsProtocolVersionUpdated();

    public void SetUserHasAgreedProtocolsUpdate() => qsdk.SdkSetUserHasAgreedProtocolsUpdate();

    /// <summary>Asks the player to agree to the new ones.</summary>
    public void ShowLicenseUpdateGuide(LicenseUpdateAgreedDelegate? callback) =>
        qsdk.SdkShowLicenseUpdateGuide(_ => InnerTools.SafeInvoke(() => callback?.Invoke()));

    public void ShowLicense(PanelClosedDelegate? panelClosedCallback) =>
        qsdk.SdkShowLicense(_ => InnerTools.SafeInvoke(() => panelClosedCallback?.Invoke()));

    public void SdkProtocolAddress(Action<ProtocolAddressResult>? callback) => qsdk.SdkProtocolAddress(callback);
}
