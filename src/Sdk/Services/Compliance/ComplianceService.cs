using Engine;

namespace QSDK;

[ScriptApi(WithoutMembers = true)]
public interface IComplianceService : IService
{
    IAgeGateService AgeGate { get; }
    ICookieService Cookie { get; }
    IProtocolService Protocol { get; }
    IInstallPopupService InstallPopup { get; }
    IRealNameService RealName { get; }
}

/// <summary>Provides access to the services for legal requirements. Scripts call <c>Compliance.get_Service()</c>.</summary>
[ScriptApi]
public static class Compliance
{
    public static IComplianceService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.Compliance, "") as IComplianceService;
}

/// <summary>Contains the services for the player's age, cookies, agreements, real name and the install popup.</summary>
[ScriptApi]
public sealed class ComplianceService : IComplianceService
{
    readonly AgeGateService ageGateService = new();
    readonly CookieService cookieService = new();
    readonly ProtocolService protocolService = new();
    readonly RealNameService realnameService = new();
    readonly InstallPopupService installPopupService = new();

    public IAgeGateService AgeGate => ageGateService;

    [NoVAzaviz]
    public ICookieService Cookie => cookieService;

    public IProtocolService Protocol => protocolService;
    public IInstallPopupService InstallPopup => installPopupService;

    [NoVAzaviz]
    public IRealNameService RealName => realnameService;
}
