using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Account binding, codes, e-mail and phone. Only the method names are logged, because the parameters are confidential.
public sealed partial class MainSDK
{
    const string AccountLine = "Sdk -- Pallad -- ";

    /// <summary>
    /// Opens the panel in which the player binds accounts. The first callback is called for each binding, the second when the
    /// panel is closed.
    /// </summary>
    public int SdkBind(Action<BindLoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null)
    {
        EventAnswers.Await(SDKResultName.SDKBindResult, QMUNCallbackHandler.For(callback, LoginLine));
        AwaitPanel(SDKResultName.SDKManagementPanelClosedResult, panelClosedCallback);
        return Ask(SDKMethodName.SDKBind, null, 0);
    }

    public void SdkAuthBindInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        AwaitEvent(SDKResultName.SDKAuthBindResult, SDKMethodName.SDKAuthBind, Type(type), callback, LoginLine);

    public void SdkAuthConnectInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        AwaitEvent(SDKResultName.SDKAuthConnectResult, SDKMethodName.SDKAuthConnect, Type(type), callback, LoginLine);

    public void SdkEmailBindInterface(string email, string password, Action<LoginResultRet>? callback)
    {
        var param = new JsonObject
        {
            ["type"] = (int)QMUserType.QMUsertypeEmail,
            ["email"] = email,
            ["password"] = password,
        };
        AwaitEvent(SDKResultName.SDKEmailBindResult, SDKMethodName.SdkEmailBind, param, callback, LoginLine);
    }

    public void SdkPhoneBindInterface(string mobile, string code, Action<LoginResultRet>? callback) =>
        AwaitEvent(SDKResultName.SDKPhoneBindResult, SDKMethodName.SdkPhoneBind, Phone(mobile, code), callback, LoginLine);

    /// <summary>Resolves the conflict when an account is already bound to another user.</summary>
    public void SdkHandleMultipleBindError(QMUserType type, bool force, Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKHandleBindError, new JsonObject { ["type"] = (int)type, ["force"] = force }, callback, LoginLine);

    public void SdkUnbindInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKUnBind, Type(type), callback, LoginLine);

    public void SdkUnbindPhoneInterface(string mobile, string code, Action<LoginResultRet>? callback) =>
        AwaitEvent(SDKResultName.SDKUnBindPhoneResult, SDKMethodName.SDKUnBindPhone, Phone(mobile, code), callback, LoginLine);

    public void SdkCreateSuccessionCodeInterface(string? successionCode, Action<CreateSuccessionResult>? callback) =>
        Await(
            SDKMethodName.SDKCreateSuccessionCode,
            new JsonObject { ["successionCode"] = successionCode },
            callback,
            "OnCreateSuccessionCallback:"
        );

    public void SdkChangeSuccessionCodeInterface(string? successionCode, Action<ChangeSuccessionResult>? callback) =>
        AwaitEvent(
            SDKResultName.SDKChangeSuccessionCodeInterfaceResult,
            SDKMethodName.SdkChangeSuccessionCodeInterface,
            new JsonObject { ["successionCode"] = successionCode },
            callback,
            "OnChangeSuccessionCallback:"
        );

    public void SdkQuerySuccessionCodeInterface(Action<QuerySuccessionResult>? callback) =>
        Await(SDKMethodName.SdkQuerySuccessionCodeInterface, null, callback, "OnQuerySuccessionCallback:");

    public void SdkSuccessionCodeLoginInterface(string successionId, string successionCode, Action<LoginResultRet>? callback) =>
        AwaitEvent(
            SDKResultName.SDKSuccessionLoginInterfaceResult,
            SDKMethodName.SDKSuccessionLogin,
            new JsonObject { ["successionId"] = successionId, ["successionCode"] = successionCode },
            callback,
            LoginLine
        );

    public void SdkCreateAccountCode(string accountPassword, Action<AccountCodeResult>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkCreateAccountCode));
        Await(
            SDKMethodName.SdkCreateAccountCode,
            new JsonObject { ["accountPassword"] = accountPassword },
            callback,
            "OnCreateAccountCodeCallback --- "
        );
    }

    public void SdkQueryAccountCode(Action<AccountCodeResult>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkQueryAccountCode));
        Await(SDKMethodName.SdkQueryAccountCode, null, callback, "OnQueryAccountCodeCallback --- ");
    }

    public void SdkModifyAccountPassword(
        string? oldAccountPassword,
        string newAccountPassword,
        Action<AccountCodeResult>? callback
    )
    {
        LogUtils.D(AccountLine + nameof(SdkModifyAccountPassword));
        AwaitEvent(
            SDKResultName.SDKModifyAccountPasswordResult,
            SDKMethodName.SdkModifyAccountPassword,
            new JsonObject { ["newAccountPassword"] = newAccountPassword, ["oldAccountPassword"] = oldAccountPassword ?? "" },
            callback,
            "OnModifyAccountPasswordCallback --- "
        );
    }

    public void SdkLoginWithAccountCode(string accountCode, string accountPassword, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkLoginWithAccountCode));
        AwaitEvent(
            SDKResultName.SDKAccountCodeLoginResult,
            SDKMethodName.SdkLoginWithAccountCode,
            new JsonObject { ["accountCode"] = accountCode, ["accountPassword"] = accountPassword },
            callback,
            "OnLoginWithAccountCodeCallback --- "
        );
    }

    public void SdkLoginWithEmail(string email, string password, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkLoginWithEmail));
        AwaitEvent(
            SDKResultName.SDKEmailLoginResult,
            SDKMethodName.SdkEmailLogin,
            new JsonObject { ["email"] = email, ["password"] = password },
            callback,
            "OnLoginWithEmailCallback --- "
        );
    }

    public void SdkSendEmailCode(string email, QMEmailOptType type, Action<CallbackResult>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkSendEmailCode));
        AwaitEvent(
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
        LogUtils.D(AccountLine + nameof(SdkSetEmailPassword));
        var param = new JsonObject
        {
            ["emailType"] = (int)type,
            ["email"] = email,
            ["code"] = code,
            ["emailPwd"] = password,
        };
        AwaitEvent(
            SDKResultName.SDKEmailSetPasswordResult,
            SDKMethodName.SdkEmailSetPassword,
            param,
            callback,
            "OnEmailSetPasswordCallback --- "
        );
    }

    public void SdkLoginWithPhone(string mobile, string code, Action<LoginResultRet>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkLoginWithPhone));
        AwaitEvent(
            SDKResultName.SDKPhoneLoginResult,
            SDKMethodName.SdkPhoneLogin,
            Phone(mobile, code),
            callback,
            "OnLoginWithPhoneCallback --- "
        );
    }

    public void SdkSendSMSCode(string mobile, PhoneOptType type, Action<CallbackResult>? callback)
    {
        LogUtils.D(AccountLine + nameof(SdkSendSMSCode));
        AwaitEvent(
            SDKResultName.SDKSMSSendCodeResult,
            SDKMethodName.SdkSMSSendCode,
            new JsonObject { ["mobile"] = mobile, ["smsCodeType"] = (int)type },
            callback,
            "OnSMSSendCodeCallback --- "
        );
    }

    public string SdkGetSdkOpenId() => AskText(SDKMethodName.SDKGetSdkOpenId);

    public void SdkQuerySdkOpenId(string userId, Action<QuerySdkOpenIdResult>? callback) =>
        Await(SDKMethodName.SdkQuerySdkOpenId, new JsonObject { ["userId"] = userId }, callback, "OnQuerySdkOpenIdCallback:");

    static JsonObject Phone(string mobile, string code) => new() { ["mobile"] = mobile, ["code"] = code };
}
