using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Account binding, codes, e-mail and phone. Only the method names are logged, because the parameters are confidential.
public sealed partial class MainSDK
{
    const string AccountLogPrefix = "Sdk -- Pallad -- ";

    /// <summary>
    /// Requests the panel in which the player binds or unbinds an account. The first callback receives the result; the second
    /// is called when the panel is closed.
    /// </summary>
    public int SdkBind(Action<BindLoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null)
    {
        EventAnswers.AddCallBack(SDKResultName.SDKBindResult, QMUNCallbackHandler.Create(callback, LoginLogPrefix));
        AddPanelCallback(SDKResultName.SDKManagementPanelClosedResult, panelClosedCallback);
        return Query(SDKMethodName.SDKBind, null, 0);
    }

    public void SdkAuthBindInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKAuthBindResult,
            SDKMethodName.SDKAuthBind,
            CreateTypeParameter(type),
            callback,
            LoginLogPrefix
        );

    public void SdkAuthConnectInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKAuthConnectResult,
            SDKMethodName.SDKAuthConnect,
            CreateTypeParameter(type),
            callback,
            LoginLogPrefix
        );

    public void SdkEmailBindInterface(string email, string password, Action<LoginResultRet>? callback)
    {
        var param = new JsonObject
        {
            ["type"] = (int)QMUserType.QMUsertypeEmail,
            ["email"] = email,
            ["password"] = password,
        };
        SendEventRequest(SDKResultName.SDKEmailBindResult, SDKMethodName.SdkEmailBind, param, callback, LoginLogPrefix);
    }

    public void SdkPhoneBindInterface(string mobile, string code, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKPhoneBindResult,
            SDKMethodName.SdkPhoneBind,
            CreatePhoneParameters(mobile, code),
            callback,
            LoginLogPrefix
        );

    /// <summary>
    /// Resolves the conflict when the last binding failed because the account is bound to another user. If
    /// <paramref name="force"/> is true, the account is moved to the current user.
    /// </summary>
    public void SdkHandleMultipleBindError(QMUserType type, bool force, Action<LoginResultRet>? callback) =>
        SendRequest(
            SDKMethodName.SDKHandleBindError,
            new JsonObject { ["type"] = (int)type, ["force"] = force },
            callback,
            LoginLogPrefix
        );

    public void SdkUnbindInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKUnBind, CreateTypeParameter(type), callback, LoginLogPrefix);

    public void SdkUnbindPhoneInterface(string mobile, string code, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKUnBindPhoneResult,
            SDKMethodName.SDKUnBindPhone,
            CreatePhoneParameters(mobile, code),
            callback,
            LoginLogPrefix
        );

    public void SdkCreateSuccessionCodeInterface(string? successionCode, Action<CreateSuccessionResult>? callback) =>
        SendRequest(
            SDKMethodName.SDKCreateSuccessionCode,
            new JsonObject { ["successionCode"] = successionCode },
            callback,
            "OnCreateSuccessionCallback:"
        );

    public void SdkChangeSuccessionCodeInterface(string? successionCode, Action<ChangeSuccessionResult>? callback) =>
        SendEventRequest(
            SDKResultName.SDKChangeSuccessionCodeInterfaceResult,
            SDKMethodName.SdkChangeSuccessionCodeInterface,
            new JsonObject { ["successionCode"] = successionCode },
            callback,
            "OnChangeSuccessionCallback:"
        );

    public void SdkQuerySuccessionCodeInterface(Action<QuerySuccessionResult>? callback) =>
        SendRequest(SDKMethodName.SdkQuerySuccessionCodeInterface, null, callback, "OnQuerySuccessionCallback:");

    public void SdkSuccessionCodeLoginInterface(string successionId, string successionCode, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKSuccessionLoginInterfaceResult,
            SDKMethodName.SDKSuccessionLogin,
            new JsonObject { ["successionId"] = successionId, ["successionCode"] = successionCode },
            callback,
            LoginLogPrefix
        );

    public void SdkCreateAccountCode(string accountPassword, Action<AccountCodeResult>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkCreateAccountCode));
        SendRequest(
            SDKMethodName.SdkCreateAccountCode,
            new JsonObject { ["accountPassword"] = accountPassword },
            callback,
            "OnCreateAccountCodeCallback --- "
        );
    }

    public void SdkQueryAccountCode(Action<AccountCodeResult>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkQueryAccountCode));
        SendRequest(SDKMethodName.SdkQueryAccountCode, null, callback, "OnQueryAccountCodeCallback --- ");
    }

    public void SdkModifyAccountPassword(
        string? oldAccountPassword,
        string newAccountPassword,
        Action<AccountCodeResult>? callback
    )
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkModifyAccountPassword));
        SendEventRequest(
            SDKResultName.SDKModifyAccountPasswordResult,
            SDKMethodName.SdkModifyAccountPassword,
            new JsonObject { ["newAccountPassword"] = newAccountPassword, ["oldAccountPassword"] = oldAccountPassword ?? "" },
            callback,
            "OnModifyAccountPasswordCallback --- "
        );
    }

    public void SdkLoginWithAccountCode(string accountCode, string accountPassword, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkLoginWithAccountCode));
        SendEventRequest(
            SDKResultName.SDKAccountCodeLoginResult,
            SDKMethodName.SdkLoginWithAccountCode,
            new JsonObject { ["accountCode"] = accountCode, ["accountPassword"] = accountPassword },
            callback,
            "OnLoginWithAccountCodeCallback --- "
        );
    }

    public void SdkLoginWithEmail(string email, string password, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkLoginWithEmail));
        SendEventRequest(
            SDKResultName.SDKEmailLoginResult,
            SDKMethodName.SdkEmailLogin,
            new JsonObject { ["email"] = email, ["password"] = password },
            callback,
            "OnLoginWithEmailCallback --- "
        );
    }

    public void SdkSendEmailCode(string email, QMEmailOptType type, Action<CallbackResult>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkSendEmailCode));
        SendEventRequest(
            SDKResultName.SDKEmailSendCodeResult,
            SDKMethodName.SdkEmailSendCode,
            new JsonObject { ["email"] = email, ["emailType"] = (int)type },
            callback,
            "OnEmailSendCodeCallback --- "
        );
    }

    public void SdkSetEmailPassword(
        QMEmailOptType type,
        string email,
        string code,
        string password,
        Action<CallbackResult>? callback
    )
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkSetEmailPassword));
        var param = new JsonObject
        {
            ["emailType"] = (int)type,
            ["email"] = email,
            ["code"] = code,
            ["emailPwd"] = password,
        };
        SendEventRequest(
            SDKResultName.SDKEmailSetPasswordResult,
            SDKMethodName.SdkEmailSetPassword,
            param,
            callback,
            "OnEmailSetPasswordCallback --- "
        );
    }

    public void SdkLoginWithPhone(string mobile, string code, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkLoginWithPhone));
        SendEventRequest(
            SDKResultName.SDKPhoneLoginResult,
            SDKMethodName.SdkPhoneLogin,
            CreatePhoneParameters(mobile, code),
            callback,
            "OnLoginWithPhoneCallback --- "
        );
    }

    public void SdkSendSMSCode(string mobile, PhoneOptType type, Action<CallbackResult>? callback)
    {
        LogUtils.D(AccountLogPrefix + nameof(SdkSendSMSCode));
        SendEventRequest(
            SDKResultName.SDKSMSSendCodeResult,
            SDKMethodName.SdkSMSSendCode,
            new JsonObject { ["mobile"] = mobile, ["smsCodeType"] = (int)type },
            callback,
            "OnSMSSendCodeCallback --- "
        );
    }

    public string SdkGetSdkOpenId() => QueryText(SDKMethodName.SDKGetSdkOpenId);

    public void SdkQuerySdkOpenId(string userId, Action<QuerySdkOpenIdResult>? callback) =>
        SendRequest(
            SDKMethodName.SdkQuerySdkOpenId,
            new JsonObject { ["userId"] = userId },
            callback,
            "OnQuerySdkOpenIdCallback:"
        );

    static JsonObject CreatePhoneParameters(string mobile, string code) => new() { ["mobile"] = mobile, ["code"] = code };
}
