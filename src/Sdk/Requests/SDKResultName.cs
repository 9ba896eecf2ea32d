namespace QMSDK;

/// <summary>The names of the events in the protocol of the platform side. A desktop does not raise all of them.</summary>
public static class SDKResultName
{
    public const string SDKRequestPermissionsResult = "requestPermissionsResult";
    public const string SDKPrivacyResult = "privacyResult";
    public const string SDKLoginResult = "requestLoginResult";
    public const string SDKAuthLoginResult = "authLoginInterfaceResult";
    public const string SDKLogoutResult = "requestLogoutResult";
    public const string SDKRealNameResult = "requestRealNameResult";
    public const string SdkPingResult = "requestPingResult";
    public const string SDKChannelLogoutResult = "requestChannelLogoutResult";
    public const string SDKChannelSwitchAccountResult = "requestChannelSwitchAccountResult";
    public const string SDKChannelBindSuccessResult = "requestChannelBindSuccessResult";
    public const string SDKChannelOnExitResult = "requestChannelExitResult";
    public const string SDKWebViewExitResult = "requestExitResult";
    public const string SDKWebViewCustomParamEvent = "requestCustomCallbackResult";
    public const string SDKCheckRealNameResult = "requestCheckRealNameResult";
    public const string SDKBindInUserCenterResult = "bindInUserCenterResult";
    public const string SdkBatteryRegisterResult = "batteryRegisterResult";
    public const string SdkHeadsetRegisterResult = "headsetRegisterResult";
    public const string SDKLoginPanelClosedResult = "requestLoginPanelClosedResult";
    public const string SDKManagementPanelClosedResult = "requestManagementPanelClosedResult";
    public const string SDKBindResult = "requestBindResult";
    public const string SDKAuthBindResult = "authBindInterfaceResult";
    public const string SDKAuthConnectResult = "authConnectInterfaceResult";
    public const string SDKSuccessionLoginInterfaceResult = "successionLoginInterfaceResult";
    public const string SDKChangeSuccessionCodeInterfaceResult = "changeSuccessionCodeInterfaceResult";
    public const string SDKAgeGateResult = "ageGateResult";
    public const string SDKModifyAccountPasswordResult = "modifyAccountPasswordInterfaceResult";
    public const string SDKAccountCodeLoginResult = "accountCodeLoginInterfaceResult";
    public const string SDKEmailLoginResult = "emailLoginInterfaceResult";
    public const string SDKEmailSendCodeResult = "emailSendCodeInterfaceResult";
    public const string SDKEmailSetPasswordResult = "emailSetPasswordInterfaceResult";
    public const string SDKEmailBindResult = "emailBindNoUIInterfaceResult";
    public const string SDKPhoneLoginResult = "phoneLoginInterfaceResult";
    public const string SDKSMSSendCodeResult = "sendSMSCodeInterfaceResult";
    public const string SDKPhoneBindResult = "phoneBindNoUIInterfaceResult";
    public const string SDKUnBindPhoneResult = "unBindPhoneInterfaceResult";
}
