using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Codes that the player writes down, to come back to his account without an address or a number.
sealed partial class Accounts
{
    [Answers("createSuccessionCodeInterface")]
    Task<JsonObject> CreateSuccession(JsonObject param) => SetSuccession(param);

    [Answers("changeSuccessionCodeInterface", Event = "changeSuccessionCodeInterfaceResult")]
    Task<JsonObject> ChangeSuccession(JsonObject param) => SetSuccession(param);

    /// <summary>The id stays the same. Without a code the player gets one.</summary>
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
            : throw new Refusal(ErrorCode.AccountCodeCodeFormatError, "The code cannot be told any more. It can be changed.");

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

    /// <summary>Who is logged in may leave the old password out.</summary>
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

    /// <summary>What a player copies often ends with a blank or a line break.</summary>
    static string Typed(JsonObject param, string key) => DataUtils.GetString(param, key).Trim();

    StoredUser CurrentUser => Platform.Profile.Data.Find(UserId) ?? throw NotLoggedIn;

    static string PasswordIn(JsonObject param, string key) =>
        DataUtils.GetString(param, key) is { Length: > 0 } password
            ? password
            : throw new Refusal(ErrorCode.AccountCodeCodeLengthError, "A password is needed.");
}
