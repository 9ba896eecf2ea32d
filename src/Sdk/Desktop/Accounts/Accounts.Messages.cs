using System.Text.Json.Nodes;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Login with an e-mail address or phone number. Players confirm their ownership with a code that is sent to them.
sealed partial class Accounts
{
    [Answers("emailSendCodeInterface", Event = "emailSendCodeInterfaceResult")]
    JsonObject SendEmailCode(JsonObject param) => SendCode(EmailIn(param), DataUtils.GetInt(param, "emailType"));

    [Answers("getSMSCodeInterface", Event = "sendSMSCodeInterfaceResult")]
    JsonObject SendPhoneCode(JsonObject param) => SendCode(PhoneIn(param), 0);

    JsonObject SendCode(string address, int purpose)
    {
        Platform.Codes.Send(address, purpose);
        return Ok;
    }

    /// <summary>Registers an e-mail address, or changes the password of a registered one.</summary>
    [Answers("emailSetPasswordInterface", Event = "emailSetPasswordInterfaceResult")]
    Task<JsonObject> SetEmailPassword(JsonObject param)
    {
        string email = EmailIn(param);
        string password = DataUtils.GetString(param, "emailPwd");
        int purpose = DataUtils.GetInt(param, "emailType");
        if (password == "")
            throw new Refusal(ErrorCode.AccountEmailPwdFormatError, "A password is required.");
        if (!Platform.Codes.Take(email, purpose, Typed(param, "code")))
            throw new Refusal(ErrorCode.AccountEmailCodeError, "The code is wrong or has expired.");
        return RememberAsync(data =>
        {
            StoredLogin? known = FindLogin(data, QMUserType.QMUsertypeEmail, email);
            if (purpose == (int)QMEmailOptType.REGISTER && known is not null)
                throw new Refusal(ErrorCode.AccountEmailAlreadyExists, "The address is registered already.");
            if (purpose == (int)QMEmailOptType.FORGET_PASSWORD && known is null)
                throw new Refusal(ErrorCode.AccountEmailUserNotExist, "The address is not registered.");
            (known ?? AddLogin(data, QMUserType.QMUsertypeEmail, email)).password = SaltedHash.Of(password);
        });
    }

    [Answers("emailLoginInterface", Event = "emailLoginInterfaceResult")]
    Task<JsonObject> LogInWithEmail(JsonObject param) => LogIn(data => OwnerOf(data, FindEmail(data, param)));

    [Answers("phoneLoginInterface", Event = "phoneLoginInterfaceResult")]
    Task<JsonObject> LogInWithPhone(JsonObject param) => LogIn(data => OwnerOf(data, TakePhone(data, param)));

    /// <summary>
    /// Returns the user to whom a login method is bound. If there is none, creates a user and binds the login method.
    /// </summary>
    static StoredUser OwnerOf(ProfileData data, StoredLogin login)
    {
        if (data.Find(login.userId) is { } owner)
            return owner;
        StoredUser user = MakeUser(data, login.type, login.type == QMUserType.QMUsertypeEmail ? login.name.Split('@')[0] : "");
        login.userId = user.userId;
        return user;
    }

    /// <summary>Returns the login of a registered e-mail address. Checks its password.</summary>
    static StoredLogin FindEmail(ProfileData data, JsonObject param) =>
        FindLogin(data, QMUserType.QMUsertypeEmail, EmailIn(param)) is { } login
        && SaltedHash.Fits(DataUtils.GetString(param, "password"), login.password)
            ? login
            : throw WrongPassword;

    /// <summary>
    /// Returns the login of a phone number, which is created if it does not exist. Checks the code that was sent to the number.
    /// </summary>
    StoredLogin TakePhone(ProfileData data, JsonObject param)
    {
        string number = PhoneIn(param);
        return Platform.Codes.Take(number, 0, Typed(param, "code"))
            ? FindLogin(data, QMUserType.QMUserTypePhone, number) ?? AddLogin(data, QMUserType.QMUserTypePhone, number)
            : throw WrongPassword;
    }

    static StoredLogin? FindLogin(ProfileData data, QMUserType type, string name) =>
        data.logins.Find(login => login.type == type && login.name == name);

    static StoredLogin AddLogin(ProfileData data, QMUserType type, string name)
    {
        var login = new StoredLogin
        {
            type = type,
            name = name,
            puid = RandomId.Number(),
        };
        data.logins.Add(login);
        return login;
    }

    static string EmailIn(JsonObject param)
    {
        string email = Typed(param, "email").ToLowerInvariant();
        return email.Split('@') is [not "", not ""]
            ? email
            : throw new Refusal(ErrorCode.AccountEmailFormatError, "The e-mail address is not valid.");
    }

    static string PhoneIn(JsonObject param) =>
        string.Concat(DataUtils.GetString(param, "mobile").Where(letter => char.IsAsciiDigit(letter) || letter == '+'))
            is { Length: > 2 } number
            ? number
            : throw new Refusal(ErrorCode.AccountParameterError, "The phone number is not valid.");

    static Refusal WrongPassword => new(ErrorCode.AccountParameterError, "The name, the code or the password is wrong.");
}
