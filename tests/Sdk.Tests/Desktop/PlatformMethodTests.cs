/*
 * Drives the platform side through the static UNBridge, much as the services would, and checks the
 * shape of its answers rather than their full content. Three data tables feed three theories:
 * calls that answer through a callback, calls whose answer arrives as a named event, and calls
 * that return a value at once. Each theory first logs in a guest on the new device that the base
 * class has prepared, then makes one call for its row. The first two wait for the answer while
 * frames run and pass it to AssertResponse, which reads the expected text as either an error code
 * or a list of member names. The synchronous theory compares the returned value directly. A
 * separate fact covers the query for whether a method is enabled.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace SdkTests.Desktop;

/// <summary>Tests every method that the services require of the platform side.</summary>
public sealed class PlatformMethodTests : PlatformTest
{
    /// <summary>
    /// Each entry consists of a method, its parameters, and the expected members of the response or an error code. Only a guest
    /// is logged in.
    /// </summary>
    public static TheoryData<string, string, string> AsynchronousCalls =>
        new()
        {
            { "requestSDKInit", "", "" },
            { "requestOnExit", "", "hasDialog" },
            { "requestGetLocationByIp", "{}", "-210014" },
            { "requestAndUpdateCurrentLocation", "{}", "-210007" },
            { "requestDeletePoiData", """{"primaryKeys":["x"],"dataSet":""}""", "" },
            { "requestProtocolAddress", "", "userAgreementUrl privacyPolicy" },
            { "checkUpgrade", """{"withUI":true}""", "needUpgrade netStatus" },
            { "checkUpgradeV2", """{"withUI":false}""", "needUpgrade netStatus" },
            { "queryUpgradeInfoForOwnRule", "", "needUpgrade" },
            { "requestUploadVoiceFile", """{"uniqueId":"../profile"}""", "-111104" },
            { "requestTranslate", """{"voiceId":"5","translateLanguage":"en"}""", "-110204" },
            { "requestTranslateLocal", """{"localVoicePath":"/nowhere"}""", "-110204" },
            { "guestLoginInterface", "", "token userInfo" },
            { "multiGuestLoginInterface", "", "token userInfo" },
            { "autoLoginInterface", "", "token userInfo" },
            { "lastLoginInterface", "", "token userInfo" },
            { "autoLoginWithPoorNetworkInterface", "", "token userInfo sdkOpenId" },
            { "switchLoginInterface", """{"userId":"1"}""", "-105030" },
            { "requestLogout", "", "" },
            { "logoutAndSetTokenExpired", "", "" },
            { "requestReleaseGuest", "", "needLogout" },
            { "historyUsersInterface", "", "userInfos" },
            { "handleBindErrorInterface", """{"type":17,"force":true}""", "-101032" },
            { "unBindInterface", """{"type":17}""", "-101032" },
            { "createSuccessionCodeInterface", """{"successionCode":"x"}""", "successionId successionCode" },
            { "querySuccessionCodeInterface", "", "successionId successionCode" },
            { "createAccountCodeInterface", """{"accountPassword":"x"}""", "accountCode accountPassword" },
            { "queryAccountCodeInterface", "", "accountCode accountPassword" },
            { "judgeAgeGateInterface", "", "currentTimestamp windowType limitAge isInCoolingPeriod" },
            { "complianceJudgeAgeGateInterface", "", "currentTimestamp windowType limitAge isInCoolingPeriod" },
            { "requestIsVerified", "{}", "isVerified" },
            { "hasOpenFriendChainPermission", """{"type":5}""", "havePermission" },
            { "showFriendChain", """{"type":5,"needRoleInfo":false}""", "jsonObj" },
            { "querySdkOpenId", """{"userId":"1"}""", "-105030" },
            { "queryCookieSwitchStatusInterface", "", "status" },
            { "complianceQueryCookieSwitchStatusInterface", "", "status" },
            { "modifyCookieSwitchStatusInterface", """{"status":true}""", "" },
            { "complianceModifyCookieSwitchStatusInterface", """{"status":true}""", "" },
            { "getLoginResultForCloudGame", """{"targetDeviceId":"x"}""", "userType token" },
            { "requestQMUploadFile", """{"data":{"path":"/nowhere"}}""", "1" },
            { "requestZoneListWithTimeout", """{"accessToken":"x"}""", "-130002" },
            { "requestRoleList", """{"accessToken":"x"}""", "-130002" },
            { "requestServerAndRoleWithTimeoutAndExtraInfo", """{"accessToken":"x"}""", "-130002" },
            { "requestShowWebViewController", """{"data":{"url":""}}""", "-140001" },
            { "requestShowWebViewWithCallbackController", """{"data":{"url":"x"}}""", "-140002" },
            { "requestBulletins", """{"data":{"scene":1}}""", "bulletin" },
            { "localPushCountdownOnce", """{"timeInterval":5}""", "-151002" },
            { "localPushCountdownRepeat", """{"timeInterval":0}""", "-151001" },
            { "localPushTimingOnce", """{"year":2026,"month":2,"day":31}""", "-151001" },
            { "localPushTimingRepeatDay", """{"hour":5}""", "-151002" },
            { "localPushTimingRepeatWeek", """{"weekday":7}""", "-151002" },
            { "localPushTimingRepeatMonth", """{"day":31}""", "-151002" },
            { "accessLocalImage", """{"params":{"source_type":1}}""", "-180011" },
            { "accessLocalImage", """{"params":{"source_type":2}}""", "-182003" },
            { "fetchGameImage", """{"image_uuid":"../../profile.json"}""", "-180007" },
            { "fetchGameImages", """{"image_uuids":["x"]}""", "taskId mapping" },
            { "fetchGameRescaleImage", """{"data":{"image_width":5}}""", "-180006" },
            { "fetchGameRescaleImages", """{"data":{"image_uuids":[],"image_width":5,"image_height":5}}""", "taskId mapping" },
            { "fastRequestReview", """{"image_token":"x"}""", "taskId reviewResult" },
        };

    /// <summary>
    /// Each entry consists of a method, its parameters, the event with the response, and the expected members of its data or an
    /// error code.
    /// </summary>
    public static TheoryData<string, string, string, string> CallsWithEvent =>
        new()
        {
            { "requestLogin", "", "requestLoginResult", "token userInfo" },
            { "requestLogin", "", "requestLoginPanelClosedResult", "" },
            { "requestSwitchLogin", "", "requestLoginResult", "token userInfo" },
            { "requestReportPoiData", """{"data":{"longitude":5,"latitude":5}}""", "requestReportPoiDataResult", "" },
            { "requestReportPoiData", """{"data":{}}""", "requestReportPoiDataResult", "-210010" },
            { "requestGetNearPoiData", """{"data":{"longitude":5,"latitude":5}}""", "requestGetPoiDataResult", "data" },
            { "showLicenseUpdateGuide", "", "showLicenseUpdateGuideResult", "hasAgree" },
            { "requestShowLicense", "", "requestManagementPanelClosedResult", "" },
            { "startCustomUpgrade", "", "upgradeDownloadResult", "-380002" },
            { "startCustomUpgradeV2", "", "upgradeDownloadResult", "-380002" },
            { "startUpgradeForOwnRule", "{}", "ownRuleUpgradeEvent", "-380002" },
            { "startUpgradeForOwnRuleV2", "{}", "ownRuleUpgradeEvent", "-380002" },
            { "continueExecution", """{"lifeCycle":8}""", "continueExecutionEvent", "-380002" },
            { "requestTranslateText", """{"translateStrings":"[]"}""", "requestTranslateTextResult", "translateResult" },
            {
                "requestTranslateTextWithMimeType",
                """{"translateStrings":["a"]}""",
                "requestTranslateTextResult",
                "translateResult"
            },
            {
                "requestCheckNeedTranslateText",
                """{"translateStrings":"[]"}""",
                "requestCheckNeedTranslateTextResult",
                "checkNeedTranslateTextResult"
            },
            { "requestStopRecord", "", "requestFinishRecordResult", "-112101" },
            { "requestStopRecordWithoutUpload", "", "requestFinishRecordWithoutUploadResult", "-112101" },
            { "requestFetchLocalPath", """{"data":{"voiceId":"5"}}""", "requestFetchLocalPathResult", "-111104" },
            { "requestStartPlay", """{"voiceIds":"[\"5\"]"}""", "requestStartPlayResult", "-111104" },
            { "requestStartPlaySingleVoice", """{"voiceId":"5"}""", "requestFinishPlayResult", "-111104" },
            { "requestASRStartPlayVoice", """{"voiceIds":["5"]}""", "requestStartPlayResult", "-111104" },
            { "requestASRInit", """{"playMode":0,"language":0}""", "requestInitResult", "-110001" },
            { "requestASRStartRecord", "", "requestStartRecordResult", "-110002" },
            { "requestASRStopRecord", "", "requestStopRecordResult", "-110002" },
            { "requestASRCancelRecord", "", "requestCancelRecordResult", "-110002" },
            { "requestCloudGameLogin", "", "requestLoginResult", "token userInfo" },
            { "requestCloudGameLoginV2", "", "requestLoginResult", "token userInfo" },
            { "requestLoginWithToken", """{"userType":1,"token":"x"}""", "requestLoginResult", "-101001" },
            { "authLoginInterface", """{"type":5}""", "authLoginInterfaceResult", "-105024" },
            { "authBindInterface", """{"type":5}""", "authBindInterfaceResult", "-105024" },
            { "authConnectInterface", """{"type":5}""", "authConnectInterfaceResult", "-105024" },
            {
                "successionLoginInterface",
                """{"successionId":"","successionCode":""}""",
                "successionLoginInterfaceResult",
                "-101000"
            },
            {
                "accountCodeLoginInterface",
                """{"accountCode":"","accountPassword":""}""",
                "accountCodeLoginInterfaceResult",
                "-101000"
            },
            { "emailLoginInterface", """{"email":"a@b","password":""}""", "emailLoginInterfaceResult", "-101000" },
            { "emailLoginInterface", """{"email":5}""", "emailLoginInterfaceResult", "-100017" },
            { "phoneLoginInterface", """{"mobile":"123","code":""}""", "phoneLoginInterfaceResult", "-101000" },
            {
                "emailBindNoUIInterface",
                """{"type":17,"email":"a@b","password":""}""",
                "emailBindNoUIInterfaceResult",
                "-101000"
            },
            { "phoneBindNoUIInterface", """{"mobile":"123","code":""}""", "phoneBindNoUIInterfaceResult", "-101000" },
            { "unBindPhoneInterface", """{"mobile":"123","code":""}""", "unBindPhoneInterfaceResult", "-101000" },
            { "requestBind", "", "requestBindResult", "-105024" },
            { "requestBind", "", "requestManagementPanelClosedResult", "" },
            {
                "changeSuccessionCodeInterface",
                """{"successionCode":""}""",
                "changeSuccessionCodeInterfaceResult",
                "successionId successionCode"
            },
            {
                "modifyAccountPasswordInterface",
                """{"newAccountPassword":"x"}""",
                "modifyAccountPasswordInterfaceResult",
                "-101000"
            },
            { "emailSendCodeInterface", """{"email":"a@b","emailType":1}""", "emailSendCodeInterfaceResult", "" },
            { "emailSetPasswordInterface", """{"email":"a@b","emailPwd":"x"}""", "emailSetPasswordInterfaceResult", "-100020" },
            { "getSMSCodeInterface", """{"mobile":"123","smsCodeType":1}""", "sendSMSCodeInterfaceResult", "" },
            { "ageGateInterface", "", "ageGateResult", "result" },
            { "requestRealNameAuth", "", "requestRealNameResult", "" },
            {
                "requestPermission",
                """{"permissions":["a"]}""",
                "requestPermissionsResult",
                "isAllGranted permissions grantResults"
            },
            { "requestPermission", """{"permissions":["a"]}""", "privacyResult", "isNeedVerify verifyResult" },
            { "requestPing", """{"servers":"[]"}""", "requestPingResult", "finish" },
            { "fetchDeviceInfo", """{"timeout":5}""", "fetchDeviceInfoResultEvent", "deviceID installID" },
            { "batteryRegisterReceiver", "", "batteryRegisterResult", "status" },
            { "headsetRegisterReceiver", "", "headsetRegisterResult", "status" },
            {
                "reportALogByUsers",
                """{"data":{"startTime":0,"endTime":1,"scene":""}}""",
                "onReportALogByUsersEvent",
                "isSuccess fileCount"
            },
            { "requestShareContent", """{"data":{"shareSource":11}}""", "requestShareContentResult", "-410002" },
            { "requestShareContent", """{"data":{"shareSource":18}}""", "requestShareContentResult", "-412007" },
            { "requestShareContentBehindWithStatus", """{"data":{}}""", "requestShareContentBehindResult", "-410002" },
            { "uploadGameImage", """{"params":{"task_id":"5"}}""", "imageUploadCompletion", "-180007" },
            { "oneKeyUploadGameImage", """{"params":{"task_id":"5"}}""", "imageUploadCompletion", "-180011" },
        };

    /// <summary>
    /// Each entry consists of a method and the expected value. An asterisk stands for any string that is not empty.
    /// </summary>
    public static TheoryData<string, object?> SynchronousCalls =>
        new()
        {
            { "requestGetLocation", null },
            { "popupType", 0 },
            { "requestDeviceId", "*" },
            { "requestInstallId", "*" },
            { "requestAppId", "*" },
            { "getChannel", "*" },
            { "getChannelOp", "*" },
            { "getQSDKVersion", "*" },
            { "requestDownloadSource", "*" },
            { "requestClearDidAndIid", "True" },
            { "requestSdkOpenId", "*" },
            { "getAllPermissionsStates", """{"1":1,"2":1,"3":1,"4":1,"5":1,"6":1,"7":1,"8":1,"9":1,"10":1}""" },
            { "SdkIsDebugEnable", false },
            { "SdkIsRNDebugEnable", false },
            { "SdkIsZQVEnable", false },
            { "SdkIsSandboxEnable", false },
            { "isPCAndroidGameEnv", false },
            { "isCloudRuntime", false },
            { "checkProtocolVersion", false },
            { "requestIsZsdkAccount", false },
            { "canAutoLoginInterface", true },
            { "requestLoginState", true },
            { "isFirstLogin", false },
            { "queryAgeGateStatusInterface", false },
            { "isHeadsetPlugged", false },
            { "getScreenIsAnomalous", 0 },
            { "getAppsFlyerUID", "" },
            { "areNotificationEnabled", false },
            { "requestShareBehindEnable", false },
            { "getFirebaseRemoteConfigLongValueForKey", null },
        };

    /// <summary>
    /// Runs once for each row of AsynchronousCalls. A method may have several rows, as
    /// accessLocalImage does: source_type 1 expects -180011 and source_type 2 expects -182003. Each
    /// row gets a new instance of this class and so a new device, which means that a row such as
    /// requestLogout cannot affect the next one.
    /// </summary>
    [Theory]
    [MemberData(nameof(AsynchronousCalls))]
    public void AsynchronousCallReturnsResponse(string target, string param, string expected)
    {
        // LogIn runs frames until the login event has arrived, so the call below starts after the
        // login has finished. Rows such as switchLoginInterface with userId 1 are therefore tested
        // against a device that knows just this guest.
        LogIn(() => Account.LoginWithoutUI(QSDK.AccountType.Guest));
        // The argument is evaluated first, so the wait ends before anything is asserted.
        // WaitForResult fails if the callback runs during the call itself or has run more than
        // once when the wait ends. Only OnSuccess is set, so an error has to arrive there as well:
        // requestGetLocationByIp succeeds as a bridge call, and its response carries the code
        // -210014.
        AssertResponse(
            expected,
            WaitForResult<JsonNode?>(complete =>
                UNBridge.Call(target, Parse(param), new() { OnSuccess = data => complete(data) })
            )
        );
    }

    /// <summary>
    /// Runs once for each row of CallsWithEvent. A request that raises two events has one row for
    /// each, because a run listens to a single event. For example, requestLogin is checked once for
    /// requestLoginResult and once for requestLoginPanelClosedResult.
    /// </summary>
    [Theory]
    [MemberData(nameof(CallsWithEvent))]
    public void RequestRaisesItsEvent(string target, string param, string eventName, string expected)
    {
        // The login has to be complete before the listener below is added. Otherwise an event
        // caused by this login could be mistaken for the answer to the request under test.
        LogIn(() => Account.LoginWithoutUI(QSDK.AccountType.Guest));
        // The response is taken from the event and not from a callback of the call. The same rules
        // apply as for a callback: nothing may arrive before the lambda returns, and exactly one
        // response may be there when the wait ends.
        JsonNode? data = WaitForResult<JsonNode?>(complete =>
        {
            // Listens before the request is made, so that the event cannot be missed however soon
            // it is raised. The name often differs from that of the method: getSMSCodeInterface is
            // answered by sendSMSCodeInterfaceResult, and both requestStartPlay and
            // requestASRStartPlayVoice by requestStartPlayResult.
            UNBridge.Listen(eventName, new() { OnSuccess = data => complete(data) });
            // requestBind is the one row that is called synchronously. Its immediate return value
            // must be 0, while the outcome still comes later through the event, as -105024 in
            // requestBindResult. All other rows use the asynchronous call without a callback, so
            // their direct response is not examined here.
            if (target == "requestBind")
                Assert.Equal(0, UNBridge.CallSync(target));
            else
                UNBridge.Call(target, Parse(param));
        });
        // Listeners are registered by event name on a static bridge, and several rows share a name
        // such as requestLoginResult. Removing the listener here keeps it from receiving events
        // that belong to later work.
        UNBridge.UnListen(eventName);
        // Event data follows the same format as a direct response, so the same check serves both
        // theories.
        AssertResponse(expected, data);
    }

    /// <summary>
    /// Runs once for each row of SynchronousCalls. The methods are called without parameters, so a
    /// row holds just the name and the expected value.
    /// </summary>
    [Theory]
    [MemberData(nameof(SynchronousCalls))]
    public void SynchronousCallReturnsValue(string target, object? expected)
    {
        // Some expected values depend on a finished login, such as true for requestLoginState.
        LogIn(() => Account.LoginWithoutUI(QSDK.AccountType.Guest));
        // The value is returned by the call itself, so no frames have to run and there is no
        // response object with a code. AssertResponse therefore does not apply here.
        object? value = UNBridge.CallSync(target);
        // The asterisk is for values that can differ between runs or machines, such as a device
        // ID. The value must then be a string, so null fails in IsType before the comparison with
        // the empty string. Any other expectation is compared as it stands: null means that the
        // call must return null, and the states of getAllPermissionsStates are compared as text,
        // so the order of the keys and the spacing matter.
        if (expected is "*")
            Assert.NotEqual("", Assert.IsType<string>(value));
        else
            Assert.Equal(expected, value);
    }

    /// <summary>
    /// Needs no login, because it asks only whether a name is known and calls nothing.
    /// </summary>
    [Fact]
    public void UnknownMethodsAreDisabled()
    {
        // This name is in none of the tables above, so this is the only place that covers it.
        // Together with the negative check below, it rules out an implementation that gives the
        // same answer for every name.
        Assert.True(UNBridge.checkMethodEnable("deviceInfoUpdateEvent"));
        Assert.False(UNBridge.checkMethodEnable("requestNothing"));
    }

    /// <summary>
    /// Distinguishes a call without parameters from one with an empty object: an empty text becomes
    /// null, while "{}" becomes an object without members. Malformed JSON in a row throws here, so
    /// a typing error in a table fails the test before the bridge is called.
    /// </summary>
    static JsonNode? Parse(string param) => param == "" ? null : JsonNode.Parse(param);

    /// <summary>
    /// Asserts that a response has the five common members, and the expected error code or the expected members.
    /// </summary>
    static void AssertResponse(string expected, JsonNode? data)
    {
        // The expected text is an error exactly if it is a whole number. "-111104" is one, and so
        // is the "1" of requestQMUploadFile, since error codes need not be negative. "token
        // userInfo" and an empty text are not numbers and stand for success.
        bool isError = int.TryParse(expected, out _);
        // An error response must have the five common members too, but no others are required of
        // it. For "token userInfo" the list has seven names; for "-111104" or an empty text it has
        // five and ends with a space.
        string members = "code message extraErrorCode extraErrorMessage additionalInfo " + (isError ? "" : expected);
        // RemoveEmptyEntries drops the empty name that the trailing space would produce. Only the
        // presence of a key is checked, so a member whose value is null passes, as do members that
        // are not listed. The name is passed as the message, so that a failure shows which member
        // is missing. If there is no response object at all, the access throws and the test fails.
        foreach (string member in members.Split(' ', StringSplitOptions.RemoveEmptyEntries))
            Assert.True(data!.AsObject().ContainsKey(member), member);
        // Success requires the code 0, so a response that has all expected members but reports an
        // error still fails. The code is compared as text, which lets the expected value from the
        // table be used unchanged.
        Assert.Equal(isError ? expected : "0", $"{data!["code"]}");
    }
}
