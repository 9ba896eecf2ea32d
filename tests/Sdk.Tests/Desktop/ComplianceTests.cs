using QSDK;

namespace SdkTests.Desktop;

public sealed class ComplianceTests : PlatformTest
{
    readonly ComplianceService service;

    public ComplianceTests() => service = new();

    [Fact]
    public void WhatThePlayerHasAgreedToIsKept()
    {
        Assert.False(service.AgeGate.HasPassedAgeGate());
        // Each panel reports its own result.
        var passed = new List<string>();
        service.AgeGate.ShowAgeGatePanel((ret, old) => passed.Add($"a {ret.Error} {old}"));
        service.AgeGate.ShowAgeGatePanel((ret, old) => passed.Add($"b {ret.Error} {old}"));
        FramesUntil(() => passed.Count == 2);
        Assert.Equal(["a 0 True", "b 0 True"], passed);
        Assert.Equal(0, Ask<int>(answer => service.Cookie.ModifyCookieUseStatus(true, ret => answer(ret.Error))));
        Restart();
        Assert.True(service.AgeGate.HasPassedAgeGate());
        Assert.True(Ask<bool>(answer => service.Cookie.QueryIsCookieUsed((_, isUsed) => answer(isUsed))));
        Assert.Equal(
            ComplianceAgeGateWindowType.CheckedPassAgeGate,
            Ask<ComplianceAgeGateWindowType>(answer =>
                service.AgeGate.FetchInfoForInferUserAge((_, _, window, _, _) => answer(window))
            )
        );
    }

    [Fact]
    public void AgreementsAndNamesNeedNobody()
    {
        Set("""{ "agreements.user": "https://example.org/terms" }""");
        ProtocolAddressResult addresses = Ask<ProtocolAddressResult>(service.Protocol.SdkProtocolAddress);
        Assert.Equal(("https://example.org/terms", ""), (addresses.userAgreementUrl, addresses.privacyPolicy));
        Ask<bool>(answer => service.Protocol.ShowLicense(() => answer(true)));
        FramesUntil(() => TestDesktop.GotBy("xdg-open").Contains("[https://example.org/terms]\n"));
        Assert.False(service.Protocol.IsProtocolUpdated());
        service.Protocol.ShowLicenseUpdateGuide(null);
        Ask<bool>(answer => service.Protocol.ShowLicenseUpdateGuide(() => answer(true)));
        Ask<bool>(answer => service.RealName.FetchRealNameState((_, state) => answer(state.IsVerified)));
        Ask<int>(answer =>
        {
            service.RealName.RealNameAuthEvent += ret => answer(ret.Error);
            service.RealName.AuthRealNameWithUI();
        });
        Assert.Equal(InstallPopupType.None, service.InstallPopup.AvailablePopupType());
    }
}
