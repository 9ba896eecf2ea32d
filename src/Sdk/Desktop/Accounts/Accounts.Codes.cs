using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Codes that the player writes down, to log in again without an e-mail address or phone number.
sealed partial class Accounts
{
    [Answers("createSuccessionCodeInterface")]
    Task<JsonObject> CreateSuccession(JsonObject param) => SetSuccession(param);

    [Answers("changeSuccessionCodeInterface", Event = "changeSuccessionCodeInterfaceResult")]
    Task<JsonObject> ChangeSuccession(JsonObject param) => SetSuccession(param);

    /// <summary>
    /// Sets the succession code, or creates one if the request contains none. The ID of the succession does not change.
    /// </summary>
    async Task<JsonObject> SetSuccession(JsonObject param)
    {
        string code = Typed(param, "successionCode");
        if (code == "")
            code = RandomId.Digits(8);
        await ChangeUser(
            (_, user) =>
            {
                if (user.successionId == "")
                    user.successionId = RandomId.Digits(12);
                (user.succession, user.successionCode) = (code, "");
            }
        );
        return Succession();
    }

    [Answers("querySuccessionCodeInterface")]
    JsonObject Succession() =>
        CurrentUser is { successionCode: "" } user
            ? new() { ["successionId"] = user.successionId, ["successionCode"] = user.succession }
            : throw new Refusal(
                ErrorCode.AccountCodeCodeFormatError,
                "The code is only stored as a hash and cannot be shown. It can be changed."
            );

    [Answers("successionLoginInterface", Event = "successionLoginInterfaceResult")]
    Task<JsonObject> LogInWithSuccession(JsonObject param) =>
        LogInWithCode(
            Typed(param, "successionId"),
            Typed(param, "successionCode"),
            user => user.successionId,
            (user, code) => user.successionCode == "" ? code == user.succession : SaltedHash.Fits(code, user.successionCode)
        );

    [Answers("createAccountCodeInterface")]
    async Task<JsonObject> CreateAccountCode(JsonObject param)
    {
        string password = PasswordIn(param, "accountPassword");
        await ChangeUser(
            (_, user) =>
            {
                if (user.accountCode == "")
                    user.accountCode = RandomId.Digits(10);
                user.accountPassword = SaltedHash.Of(password);
            }
        );
        return AccountCode();
    }

    [Answers("queryAccountCodeInterface")]
    JsonObject AccountCode() => new() { ["accountCode"] = CurrentUser.accountCode, ["accountPassword"] = "" };

    /// <summary>Changes the password of the account code. The user is logged in, so the old password is optional.</summary>
    [Answers("modifyAccountPasswordInterface", Event = "modifyAccountPasswordInterfaceResult")]
    async Task<JsonObject> ChangeAccountPassword(JsonObject param)
    {
        string password = PasswordIn(param, "newAccountPassword");
        string old = DataUtils.GetString(param, "oldAccountPassword");
        await ChangeUser(
            (_, user) =>
            {
                if (user.accountCode == "" || old != "" && !SaltedHash.Fits(old, user.accountPassword))
                    throw WrongPassword;
                user.accountPassword = SaltedHash.Of(password);
            }
        );
        return AccountCode();
    }

    [Answers("accountCodeLoginInterface", Event = "accountCodeLoginInterfaceResult")]
    Task<JsonObject> LogInWithAccountCode(JsonObject param) =>
        LogInWithCode(
            Typed(param, "accountCode"),
            DataUtils.GetString(param, "accountPassword"),
            user => user.accountCode,
            (user, password) => SaltedHash.Fits(password, user.accountPassword)
        );

    Task<JsonObject> LogInWithCode(
        string name,
        string code,
        Func<StoredUser, string> nameOf,
        Func<StoredUser, string, bool> fits
    ) =>
        LogIn(data =>
            name != "" && data.users.Find(user => nameOf(user) == name) is { } user && fits(user, code)
                ? user
                : throw WrongPassword
        );

    /// <summary>Returns a parameter without surrounding white space, which copied codes often contain.</summary>
    static string Typed(JsonObject param, string key) => DataUtils.GetString(param, key).Trim();

    StoredUser CurrentUser => Platform.Profile.Data.Find(UserId) ?? throw NotLoggedIn;

    static string PasswordIn(JsonObject param, string key) =>
        DataUtils.GetString(param, key) is { Length: > 0 } password
            ? password
            : throw new Refusal(ErrorCode.AccountCodeCodeLengthError, "A password is required.");
}
