using QMSDK;

namespace QSDK;

// Other accounts, with which the player can log in as the same user.
public sealed partial class AccountQuorvaneService
{
    /// <summary>What was to be bound last, for <see cref="ForceMultipleBind"/>.</summary>
    AccountType _lastBindType;

    /// <summary>The first callback hears of every account that the player binds or unbinds in the panel.</summary>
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
                        RecordOf(ret),
                        ((QMUserType)ret.bindType).ToAccountType(),
                        ret.bindStatus == 0 ? BindOrUnbindOperation.Unbind : BindOrUnbindOperation.Bind
                    )
                ),
            Closed(panelClosedCallback)
        );
        GLog.LogDebug($"SdkBind: {answer}");
    }

    public void BindThirdPartyWithoutUI(AccountType type, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo($"ThirdPartyAuthBind: {type}");
        _lastBindType = type;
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
        _lastBindType = AccountType.Email;
        qsdk.SdkEmailBindInterface(
            email,
            password,
            ret => processBindWithouUIResult(ret, "BindEmailWithoutUI", bindWithoutUIAccountCallback)
        );
    }

    public void BindPhoneWithoutUI(string mobile, string code, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("BindPhoneWithoutUI");
        _lastBindType = AccountType.Phone;
        qsdk.SdkPhoneBindInterface(
            mobile,
            code,
            ret => processBindWithouUIResult(ret, "BindPhoneWithoutUI", bindWithoutUIAccountCallback)
        );
    }

    /// <summary>Says what becomes of the account that the last binding found with another user.</summary>
    /// <param name="force">Takes it from him; otherwise it stays his.</param>
    public void ForceMultipleBind(bool force, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback)
    {
        GLog.LogInfo("ForceMultipleBind");
        GLog.LogInfo($"User type: {_lastBindType}, force bind: {force}");
        qsdk.SdkHandleMultipleBindError(
            _lastBindType.ToUserType(),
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

    /// <summary>The end of all binding and unbinding without a panel: the login record shows what is bound now.</summary>
    internal void processBindWithouUIResult(
        LoginResultRet ret,
        string interfaceName,
        AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback
    )
    {
        GLog.LogInfo($"{interfaceName}: {ret}");
        if (ret.IsSuccess())
            _accountInfo = RecordOf(ret);
        InnerTools.SafeInvoke(() => bindWithoutUIAccountCallback!(ret.ConvertToResult(), _accountInfo));
    }
}
