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
        string code = GetTrimmedText(param, "successionCode");
        if (code == "")
            code = RandomId.CreateDigits(8);
        await ChangeUser(
            (_, user) =>
            {
                if (user.successionId == "")
                    user.successionId = RandomId.CreateDigits(12);
                (user.succession, user.successionCode) = (code, "");
            }
        );
        return GetSuccession();
    }

    [Answers("querySuccessionCodeInterface")]
    JsonObject GetSuccession() =>
        CurrentUser is { successionCode: "" } user
            ? new() { ["successionId"] = user.successionId, ["successionCode"] = user.succession }
            : throw new RequestException(
                ErrorCode.AccountCodeCodeFormatError,
                "The code is only stored as a hash and cannot be shown. It can be changed."
            );

    [Answers("successionLoginInterface", Event = "successionLoginInterfaceResult")]
    Task<JsonObject> LogInWithSuccession(JsonObject param) =>
        LogInWithCode(
            GetTrimmedText(param, "successionId"),
            GetTrimmedText(param, "successionCode"),
            user => user.successionId,
            (user, code) => user.successionCode == "" ? code == user.succession : PasswordHash.Matches(code, user.successionCode)
        );

    [Answers("createAccountCodeInterface")]
    async Task<JsonObject> CreateAccountCode(JsonObject param)
    {
        string password = GetPassword(param, "accountPassword");
        await ChangeUser(
            (_, user) =>
            {
                if (user.accountCode == "")
                    user.accountCode = RandomId.CreateDigits(10);
                user.accountPassword = PasswordHash.Create(password);
            }
        );
        return GetAccountCode();
    }

    [Answers("queryAccountCodeInterface")]
    JsonObject GetAccountCode() => new() { ["accountCode"] = CurrentUser.accountCode, ["accountPassword"] = "" };

    /// <summary>Changes the password of the account code. The user is logged in, so the old password is optional.</summary>
    [Answers("modifyAccountPasswordInterface", Event = "modifyAccountPasswordInterfaceResult")]
    async Task<JsonObject> ChangeAccountPassword(JsonObject param)
    {
        string password = GetPassword(param, "newAccountPassword");
        string oldPassword = DataUtils.GetString(param, "oldAccountPassword");
        await ChangeUser(
            (_, user) =>
            {
                if (user.accountCode == "" || oldPassword != "" && !PasswordHash.Matches(oldPassword, user.accountPassword))
                    throw WrongPasswordError;
                user.accountPassword = PasswordHash.Create(password);
            }
        );
        return GetAccountCode();
    }

    [Answers("accountCodeLoginInterface", Event = "accountCodeLoginInterfaceResult")]
    Task<JsonObject> LogInWithAccountCode(JsonObject param) =>
        LogInWithCode(
            GetTrimmedText(param, "accountCode"),
            DataUtils.GetString(param, "accountPassword"),
            user => user.accountCode,
            (user, password) => PasswordHash.Matches(password, user.accountPassword)
        );

    Task<JsonObject> LogInWithCode(
        string name,
        string code,
        Func<StoredUser, string> getName,
        Func<StoredUser, string, bool> isCodeCorrect
    ) =>
        LogIn(data =>
            name != "" && data.users.Find(user => getName(user) == name) is { } user && isCodeCorrect(user, code)
                ? user
                : throw WrongPasswordError
        );

    /// <summary>Returns a parameter without surrounding white space, which copied codes often contain.</summary>
    static string GetTrimmedText(JsonObject param, string key) => DataUtils.GetString(param, key).Trim();

    StoredUser CurrentUser => Platform.Profile.Data.FindUser(UserId) ?? throw NotLoggedInError;

    static string GetPassword(JsonObject param, string key) =>
        DataUtils.GetString(param, key) is { Length: > 0 } password
            ? password
            : throw new RequestException(ErrorCode.AccountCodeCodeLengthError, "A password is required.");
}
