using QMSDK;

namespace QSDK;

// Binds further login methods to the current user.
public sealed partial class AccountQuorvaneService
{
    /// <summary>The account type of the last binding, which <see cref="ForceMultipleBind"/> uses.</summary>
    AccountType lastBindType;

    /// <summary>
    /// Requests the panel in which the player binds or unbinds an account. The first callback receives the result; the second
    /// is called when the panel is closed. A desktop has no such panel, so the request always fails there.
    /// </summary>
    public void BindThirdPartyWithUI(
        AccountBindAccountDelegate? accountBindAccountCallback,
        AccountPanelClosedDelegate? panelClosedCallback = null
    )
    {
        GLog.LogInfo("bind");
        int answer = qsdk.SdkBind(
            ret =>
                InnerTools.SafeInvoke(() =>
                    accountBindAccountCallback?.Invoke(
                        ret.ConvertToResult(),
                        CreateAccountInfo(ret),
                        ((QMUserType)ret.bindType).ToAccountType(),
                        ret.bindStatus == 0 ? BindOrUnbindOperation.Unbind : BindOrUnbindOperation.Bind
                    )
                ),
            CreateClosedHandler(panelClosedCallback)
        );
        GLog.LogDebug($"SdkBind: {answer}");
    }

    public void BindThirdPartyWithoutUI(AccountType type, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo($"ThirdPartyAuthBind: {type}");
        lastBindType = type;
        qsdk.SdkAuthBindInterface(
            type.ToUserType(),
            ret => processBindWithouUIResult(ret, "ThirdPartyAuthBind", bindWithoutUIAccountCallback)
        );
    }

    public void BindEmailWithoutUI(
        string email,
        string password,
        AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback
    )
    {
        GLog.LogInfo("BindEmailWithoutUI");
        lastBindType = AccountType.Email;
        qsdk.SdkEmailBindInterface(
            email,
            password,
            ret => processBindWithouUIResult(ret, "BindEmailWithoutUI", bindWithoutUIAccountCallback)
        );
    }

    public void BindPhoneWithoutUI(string mobile, string code, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("BindPhoneWithoutUI");
        lastBindType = AccountType.Phone;
        qsdk.SdkPhoneBindInterface(
            mobile,
            code,
            ret => processBindWithouUIResult(ret, "BindPhoneWithoutUI", bindWithoutUIAccountCallback)
        );
    }

    /// <summary>Resolves the conflict when the last binding failed because the account is bound to another user.</summary>
    /// <param name="force">Whether to move the account to the current user. Otherwise, it remains with the other user.</param>
    public void ForceMultipleBind(bool force, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("ForceMultipleBind");
        GLog.LogInfo($"User type: {lastBindType}, force bind: {force}");
        qsdk.SdkHandleMultipleBindError(
            lastBindType.ToUserType(),
            force,
            ret => processBindWithouUIResult(ret, "ForceMultipleBind", bindWithoutUIAccountCallback)
        );
    }

    public void Unbind(AccountType type, AccountUnbindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("Unbind");
        GLog.LogInfo($"User type: {type}");
        qsdk.SdkUnbindInterface(type.ToUserType(), ret => ProcessUnbindResult(ret, "Unbind", bindWithoutUIAccountCallback));
    }

    public void UnbindPhone(string mobile, string code, AccountUnbindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("UnbindPhone");
        qsdk.SdkUnbindPhoneInterface(mobile, code, ret => ProcessUnbindResult(ret, "UnbindPhone", bindWithoutUIAccountCallback));
    }

    void ProcessUnbindResult(LoginResultRet ret, string interfaceName, AccountUnbindWithoutUIAccountDelegate? callback) =>
        processBindWithouUIResult(ret, interfaceName, callback is null ? null : callback.Invoke);

    /// <summary>Processes the result of a binding or unbinding without a panel. On success, the login data is updated.</summary>
    internal void processBindWithouUIResult(
        LoginResultRet ret,
        string interfaceName,
        AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback
    )
    {
        GLog.LogInfo($"{interfaceName}: {ret}");
        if (ret.IsSuccess())
            accountInfo = CreateAccountInfo(ret);
        InnerTools.SafeInvoke(() => bindWithoutUIAccountCallback!(ret.ConvertToResult(), accountInfo));
    }
}
