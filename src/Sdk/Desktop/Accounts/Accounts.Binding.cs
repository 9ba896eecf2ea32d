using System.Text.Json.Nodes;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Binds login methods to the current user. Only e-mail addresses and phone numbers are supported, not accounts of other
// providers.
sealed partial class Accounts
{
    /// <summary>The login method of the last binding that failed because the method belongs to another user.</summary>
    (QMUserType Type, string Name) conflictingLogin;

    /// <summary>Always fails: the desktop has no panel in which the player could select a login method.</summary>
    [Answers("requestBind", Event = "requestBindResult", NextEvent = "requestManagementPanelClosedResult")]
    JsonObject BindWithPanel() => throw (login is null ? NotLoggedInError : NotSupportedError);

    [Answers("authBindInterface", Event = "authBindInterfaceResult")]
    JsonObject BindExternalAccount() => throw NotSupportedError;

    [Answers("authConnectInterface", Event = "authConnectInterfaceResult")]
    JsonObject ConnectExternalAccount() => throw NotSupportedError;

    [Answers("emailBindNoUIInterface", Event = "emailBindNoUIInterfaceResult")]
    Task<JsonObject> BindEmail(JsonObject param) => ChangeUser((data, user) => Bind(user, AuthenticateEmail(data, param)));

    [Answers("phoneBindNoUIInterface", Event = "phoneBindNoUIInterfaceResult")]
    Task<JsonObject> BindPhone(JsonObject param) => ChangeUser((data, user) => Bind(user, AuthenticatePhone(data, param)));

    void Bind(StoredUser user, StoredLogin loginMethod)
    {
        if (loginMethod.userId != "" && loginMethod.userId != user.userId)
        {
            conflictingLogin = (loginMethod.type, loginMethod.name);
            throw new RequestException(ErrorCode.AccountThirdAleardyBindError, "The login method is bound to another user.");
        }
        loginMethod.userId = user.userId;
    }

    /// <summary>Resolves the last binding conflict. If "force" is set, the login method is moved to the current user.</summary>
    [Answers("handleBindErrorInterface")]
    Task<JsonObject> ResolveBindingConflict(JsonObject param) =>
        ChangeUser(
            (data, user) =>
            {
                var (type, name) = conflictingLogin;
                if (
                    type != GetUserType(param)
                    || data.logins.Find(candidate => (candidate.type, candidate.name) == conflictingLogin) is not { } loginMethod
                )
                    throw new RequestException(
                        ErrorCode.AccountLinkReleaseNotHaveInfoError,
                        "There is no binding conflict to resolve."
                    );
                conflictingLogin = default;
                if (param["force"]!.GetValue<bool>())
                    loginMethod.userId = user.userId;
            }
        );

    [Answers("unBindInterface")]
    Task<JsonObject> Unbind(JsonObject param) =>
        ChangeUser((data, user) => RemoveLoginMethods(data, user, loginMethod => loginMethod.type == GetUserType(param)));

    [Answers("unBindPhoneInterface", Event = "unBindPhoneInterfaceResult")]
    Task<JsonObject> UnbindPhone(JsonObject param) =>
        ChangeUser(
            (data, user) =>
            {
                StoredLogin phone = AuthenticatePhone(data, param);
                RemoveLoginMethods(data, user, loginMethod => loginMethod == phone);
            }
        );

    /// <summary>
    /// Removes login methods from a user. Users other than guests must keep at least one login method, so that they can log in
    /// again.
    /// </summary>
    static void RemoveLoginMethods(ProfileData data, StoredUser user, Predicate<StoredLogin> isRemoved)
    {
        var userLogins = data.logins.FindAll(login => login.userId == user.userId);
        var removedLogins = userLogins.FindAll(isRemoved);
        if (removedLogins.Count == 0)
            throw NotBoundError;
        if (removedLogins.Count == userLogins.Count && user.type != QMUserType.QMUserTypeGuest)
            throw new RequestException(
                ErrorCode.AccountNotSupportUnBindError,
                "The last login method of a user cannot be removed."
            );
        foreach (StoredLogin login in removedLogins)
            login.userId = "";
    }

    /// <summary>Changes the current user and returns the updated login.</summary>
    async Task<JsonObject> ChangeUser(Action<ProfileData, StoredUser> change)
    {
        var (userId, token) = (UserId, Json.ToText(login?["token"]));
        login = await Platform.Profile.ChangeAsync(data =>
        {
            StoredUser user = data.FindUser(userId) ?? throw NotLoggedInError;
            change(data, user);
            return DescribeLogin(data, user, token);
        });
        return login.DeepClone().AsObject();
    }

    static RequestException NotBoundError =>
        new(ErrorCode.AccountLinkReleaseNotHaveInfoError, "The login method is not bound to this user.");
}
