/*
 * Forwards requests for succession codes, account codes, passwords and verification codes to qsdk.
 * Each method logs its name and returns without a result; the answer comes later through a lambda
 * that converts it to a Result and calls the caller's delegate inside InnerTools.SafeInvoke. The
 * three succession methods share DeliverSuccession, and the e-mail methods share Convert. Nothing
 * here stores an answer, so the login data of the service stays unchanged.
 */
using QMSDK;

namespace QSDK;

// Codes for moving an account to another device, and codes that are sent by e-mail or text message.
public sealed partial class AccountQuorvaneService
{
    /// <param name="successionCode">The new code. If it is null or empty, a code is generated.</param>
    public void GenerateSuccessionCode(
        string? successionCode,
        AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback
    )
    {
        GLog.LogInfo("GenerateSuccessionCode");
        qsdk.SdkCreateSuccessionCodeInterface(successionCode, ret => DeliverSuccession(ret, accountFetchSuccessionCodeCallback));
    }

    /// <inheritdoc cref="GenerateSuccessionCode"/>
    public void ChangeSuccessionCode(
        string? successionCode,
        AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback
    )
    {
        GLog.LogInfo("ChangeSuccessionCode");
        qsdk.SdkChangeSuccessionCodeInterface(successionCode, ret => DeliverSuccession(ret, accountFetchSuccessionCodeCallback));
    }

    public void QuerySuccessionCode(AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback)
    {
        GLog.LogInfo("QuerySuccessionCode");
        qsdk.SdkQuerySuccessionCodeInterface(ret => DeliverSuccession(ret, accountFetchSuccessionCodeCallback));
    }

    /// <summary>
    /// Passes on the ID and code whether or not the request succeeded, so the receiver must check
    /// the Result first. A null callback is skipped.
    /// </summary>
    static void DeliverSuccession(SuccessionResult ret, AccountFetchSuccessionCodeDelegate? callback) =>
        InnerTools.SafeInvoke(() => callback?.Invoke(ret.ConvertToResult(), ret.successionId, ret.successionCode));

    public void CreateAccountCode(string accountPassword, CreateAccountCodeDelegate? createAccountCodeCallback)
    {
        GLog.LogInfo("CreateAccountCode");
        qsdk.SdkCreateAccountCode(
            accountPassword,
            ret =>
                InnerTools.SafeInvoke(() =>
                    createAccountCodeCallback!(ret.ConvertToResult(), ret.accountCode, ret.accountPassword)
                )
        );
    }

    public void QueryAccountCode(QueryAccountCodeDelegate? queryAccountCodeCallback)
    {
        GLog.LogInfo("QueryAccountCode");
        qsdk.SdkQueryAccountCode(ret =>
            InnerTools.SafeInvoke(() => queryAccountCodeCallback!(ret.ConvertToResult(), ret.accountCode, ret.accountPassword))
        );
    }

    /// <summary>
    /// For callers that supply no old password: the other overload receives "" in its place and
    /// sends the same request.
    /// </summary>
    public void ModifyAccountPassword(string newAccountPassword, ModifyAccountPasswordDelegate? modifyAccountPasswordCallback) =>
        ModifyAccountPassword(newAccountPassword, "", modifyAccountPasswordCallback);

    public void ModifyAccountPassword(
        string newAccountPassword,
        string? oldAccountPassword,
        ModifyAccountPasswordDelegate? modifyAccountPasswordCallback
    )
    {
        GLog.LogInfo("SdkModifyAccountPassword");
        // The SDK call takes the old password first, the reverse of this method's parameters. Both
        // are strings, so the compiler would not notice a swap.
        qsdk.SdkModifyAccountPassword(
            oldAccountPassword,
            newAccountPassword,
            ret =>
                InnerTools.SafeInvoke(() =>
                    modifyAccountPasswordCallback!(ret.ConvertToResult(), ret.accountCode, ret.accountPassword)
                )
        );
    }

    public void SendEmailCode(string email, EmailOptType type, EmailSendCodeDelegate? sendEmailCodeCallback)
    {
        GLog.LogInfo("SendEmailCode");
        qsdk.SdkSendEmailCode(
            email,
            Convert(type),
            ret =>
            {
                // Logged before the callback runs, so the log shows that an answer arrived even if
                // the callback then throws.
                GLog.LogInfo("SendEmailCode SafeInvoke");
                InnerTools.SafeInvoke(() => sendEmailCodeCallback!(ret.ConvertToResult()));
            }
        );
    }

    public void SetEmailPassword(
        EmailOptType type,
        string email,
        string code,
        string password,
        EmailSetPasswordDelegate? emailSetPasswordCallback
    )
    {
        GLog.LogInfo("SetEmailPassword");
        // Here the operation type comes before the address, while SdkSendEmailCode takes the
        // address first. The three strings that follow must keep the order email, code, password.
        qsdk.SdkSetEmailPassword(
            Convert(type),
            email,
            code,
            password,
            ret =>
            {
                GLog.LogInfo("SetEmailPassword SafeInvoke");
                InnerTools.SafeInvoke(() => emailSetPasswordCallback!(ret.ConvertToResult()));
            }
        );
    }

    /// <summary>
    /// Converts by number, not by name, and maps undefined values to None. FORGET_PASSWORD is 2 and
    /// becomes the QMEmailOptType with value 2, while a cast value such as 7 becomes None.
    /// </summary>
    static QMEmailOptType Convert(EmailOptType type) => Enum.IsDefined(type) ? (QMEmailOptType)type : QMEmailOptType.None;

    public void SendSMSCode(string mobile, PhoneOptType type, SendSMSCodeDelegate? sendSmsCodeDelegate)
    {
        GLog.LogInfo("SendSMSCode");
        // The phone operation type is handed over as it is, without the check for undefined values
        // that Convert makes for e-mail.
        qsdk.SdkSendSMSCode(
            mobile,
            type,
            ret =>
            {
                GLog.LogInfo("SendSMSCode SafeInvoke");
                InnerTools.SafeInvoke(() => sendSmsCodeDelegate!(ret.ConvertToResult()));
            }
        );
    }
}
