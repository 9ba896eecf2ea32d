using Engine;
using QMSDK;

namespace QSDK;

public delegate void LicenseUpdateAgreedDelegate();

public delegate void PanelClosedDelegate();

public delegate void ProtocolAgreedEventHandler(bool agree);

/// <summary>The addresses of the user agreement and the privacy policy.</summary>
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

/// <summary>
/// Shows the user agreement, and returns the addresses of the agreement and the privacy policy. On a desktop, the player counts
/// as having accepted both.
/// </summary>
[ScriptApi]
public sealed class ProtocolService : IProtocolService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public ProtocolService() => qsdk.SdkRegister("Protocol");

    /// <summary>Never raised on this platform.</summary>
    public event ProtocolAgreedEventHandler? ProtocolAgreedEvent
    {
        add { }
        remove { }
    }

    /// <summary>
    /// Returns whether there is a new version of the agreements that the player has not accepted yet. On a desktop, the result is
    /// always false.
    /// </summary>
    public bool IsProtocolUpdated() => qsdk.SdkIsProtocolVersionUpdated();

    public void SetUserHasAgreedProtocolsUpdate() => qsdk.SdkSetUserHasAgreedProtocolsUpdate();

    /// <summary>
    /// Requests the player's consent to the new version of the agreements, then calls the callback. On a desktop, the player is
    /// not asked.
    /// </summary>
    public void ShowLicenseUpdateGuide(LicenseUpdateAgreedDelegate? callback) =>
        qsdk.SdkShowLicenseUpdateGuide(_ => InnerTools.SafeInvoke(() => callback?.Invoke()));

    public void ShowLicense(PanelClosedDelegate? panelClosedCallback) =>
        qsdk.SdkShowLicense(_ => InnerTools.SafeInvoke(() => panelClosedCallback?.Invoke()));

    public void SdkProtocolAddress(Action<ProtocolAddressResult>? callback) => qsdk.SdkProtocolAddress(callback);
}
