using System.Text.Json.Nodes;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Login with an e-mail address or phone number. Players confirm their ownership with a code that is sent to them.
sealed partial class Accounts
{
    [Answers("emailSendCodeInterface", Event = "emailSendCodeInterfaceResult")]
    JsonObject SendEmailCode(JsonObject param) => SendCode(GetEmail(param), DataUtils.GetInt(param, "emailType"));

    [Answers("getSMSCodeInterface", Event = "sendSMSCodeInterfaceResult")]
    JsonObject SendPhoneCode(JsonObject param) => SendCode(GetPhoneNumber(param), 0);

    JsonObject SendCode(string address, int purpose)
    {
        Platform.Codes.Send(address, purpose);
        return Ok;
    }

    /// <summary>Registers an e-mail address, or changes the password of a registered one.</summary>
    [Answers("emailSetPasswordInterface", Event = "emailSetPasswordInterfaceResult")]
    Task<JsonObject> SetEmailPassword(JsonObject param)
    {
        string email = GetEmail(param);
        string password = DataUtils.GetString(param, "emailPwd");
        int purpose = DataUtils.GetInt(param, "emailType");
        if (password == "")
            throw new RequestException(ErrorCode.AccountEmailPwdFormatError, "A password is required.");
        if (!Platform.Codes.TryUse(email, purpose, GetTrimmedText(param, "code")))
            throw new RequestException(ErrorCode.AccountEmailCodeError, "The code is wrong or has expired.");
        return ChangeProfileAsync(data =>
        {
            StoredLogin? existing = FindLogin(data, QMUserType.QMUsertypeEmail, email);
            if (purpose == (int)QMEmailOptType.REGISTER && existing is not null)
                throw new RequestException(ErrorCode.AccountEmailAlreadyExists, "The address is registered already.");
            if (purpose == (int)QMEmailOptType.FORGET_PASSWORD && existing is null)
                throw new RequestException(ErrorCode.AccountEmailUserNotExist, "The address is not registered.");
            (existing ?? AddLogin(data, QMUserType.QMUsertypeEmail, email)).password = PasswordHash.Create(password);
        });
    }

    [Answers("emailLoginInterface", Event = "emailLoginInterfaceResult")]
    Task<JsonObject> LogInWithEmail(JsonObject param) => LogIn(data => GetOrCreateOwner(data, AuthenticateEmail(data, param)));

    [Answers("phoneLoginInterface", Event = "phoneLoginInterfaceResult")]
    Task<JsonObject> LogInWithPhone(JsonObject param) => LogIn(data => GetOrCreateOwner(data, AuthenticatePhone(data, param)));

    /// <summary>
    /// Returns the user to whom a login method is bound. If there is none, creates a user and binds the login method.
    /// </summary>
    static StoredUser GetOrCreateOwner(ProfileData data, StoredLogin login)
    {
        if (data.FindUser(login.userId) is { } owner)
            return owner;
        StoredUser user = CreateUser(data, login.type, login.type == QMUserType.QMUsertypeEmail ? login.name.Split('@')[0] : "");
        login.userId = user.userId;
        return user;
    }

    /// <summary>Returns the login of a registered e-mail address. Checks its password.</summary>
    static StoredLogin AuthenticateEmail(ProfileData data, JsonObject param) =>
        FindLogin(data, QMUserType.QMUsertypeEmail, GetEmail(param)) is { } login
        && PasswordHash.Matches(DataUtils.GetString(param, "password"), login.password)
            ? login
            : throw WrongPasswordError;

    /// <summary>
    /// Returns the login of a phone number, which is created if it does not exist. Checks the code that was sent to the number.
    /// </summary>
    StoredLogin AuthenticatePhone(ProfileData data, JsonObject param)
    {
        string number = GetPhoneNumber(param);
        return Platform.Codes.TryUse(number, 0, GetTrimmedText(param, "code"))
            ? FindLogin(data, QMUserType.QMUserTypePhone, number) ?? AddLogin(data, QMUserType.QMUserTypePhone, number)
            : throw WrongPasswordError;
    }

    static StoredLogin? FindLogin(ProfileData data, QMUserType type, string name) =>
        data.logins.Find(login => login.type == type && login.name == name);

    static StoredLogin AddLogin(ProfileData data, QMUserType type, string name)
    {
        var login = new StoredLogin
        {
            type = type,
            name = name,
            puid = RandomId.CreateNumber(),
        };
        data.logins.Add(login);
        return login;
    }

    static string GetEmail(JsonObject param)
    {
        string email = GetTrimmedText(param, "email").ToLowerInvariant();
        return email.Split('@') is [not "", not ""]
            ? email
            : throw new RequestException(ErrorCode.AccountEmailFormatError, "The e-mail address is not valid.");
    }

    static string GetPhoneNumber(JsonObject param) =>
        string.Concat(DataUtils.GetString(param, "mobile").Where(character => char.IsAsciiDigit(character) || character == '+'))
            is { Length: > 2 } number
            ? number
            : throw new RequestException(ErrorCode.AccountParameterError, "The phone number is not valid.");

    static RequestException WrongPasswordError =>
        new(ErrorCode.AccountParameterError, "The name, the code or the password is wrong.");
}
