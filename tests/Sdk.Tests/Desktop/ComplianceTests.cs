using QSDK;

namespace SdkTests.Desktop;

public sealed class ComplianceTests : PlatformTest
{
    readonly ComplianceService service;

    public ComplianceTests() => service = new();

    [Fact]
    public void ConsentPersistsAfterRestart()
    {
        Assert.False(service.AgeGate.HasPassedAgeGate());
        // Each panel reports its own result.
        var results = new List<string>();
        service.AgeGate.ShowAgeGatePanel((ret, old) => results.Add($"a {ret.Error} {old}"));
        service.AgeGate.ShowAgeGatePanel((ret, old) => results.Add($"b {ret.Error} {old}"));
        RunFramesUntil(() => results.Count == 2);
        Assert.Equal(["a 0 True", "b 0 True"], results);
        Assert.Equal(0, WaitForResult<int>(complete => service.Cookie.ModifyCookieUseStatus(true, ret => complete(ret.Error))));
        Restart();
        Assert.True(service.AgeGate.HasPassedAgeGate());
        Assert.True(WaitForResult<bool>(complete => service.Cookie.QueryIsCookieUsed((_, isUsed) => complete(isUsed))));
        Assert.Equal(
            ComplianceAgeGateWindowType.CheckedPassAgeGate,
            WaitForResult<ComplianceAgeGateWindowType>(complete =>
                service.AgeGate.FetchInfoForInferUserAge((_, _, window, _, _) => complete(window))
            )
        );
    }

    [Fact]
    public void AgreementsAndRealNameNeedNoServer()
    {
        Set("""{ "agreements.user": "https://example.org/terms" }""");
        ProtocolAddressResult addresses = WaitForResult<ProtocolAddressResult>(service.Protocol.SdkProtocolAddress);
        Assert.Equal(("https://example.org/terms", ""), (addresses.userAgreementUrl, addresses.privacyPolicy));
        WaitForResult<bool>(complete => service.Protocol.ShowLicense(() => complete(true)));
        RunFramesUntil(() => TestDesktop.GetArguments("xdg-open").Contains("[https://example.org/terms]\n"));
        Assert.False(service.Protocol.IsProtocolUpdated());
        service.Protocol.ShowLicenseUpdateGuide(null);
        WaitForResult<bool>(complete => service.Protocol.ShowLicenseUpdateGuide(() => complete(true)));
        WaitForResult<bool>(complete => service.RealName.FetchRealNameState((_, state) => complete(state.IsVerified)));
        WaitForResult<int>(complete =>
        {
            service.RealName.RealNameAuthEvent += ret => complete(ret.Error);
            service.RealName.AuthRealNameWithUI();
        });
        Assert.Equal(InstallPopupType.None, service.InstallPopup.AvailablePopupType());
    }
}
