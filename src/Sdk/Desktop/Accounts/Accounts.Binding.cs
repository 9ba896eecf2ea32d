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
    (QMUserType Type, string Name) contested;

    /// <summary>Always fails: the desktop has no panel in which the player could select a login method.</summary>
    [Answers("requestBind", Event = "requestBindResult", Then = "requestManagementPanelClosedResult")]
    JsonObject BindWithPanel() => throw (login is null ? NotLoggedIn : NotSupported);

    [Answers("authBindInterface", Event = "authBindInterfaceResult")]
    JsonObject BindElsewhere() => throw NotSupported;

    [Answers("authConnectInterface", Event = "authConnectInterfaceResult")]
    JsonObject ConnectElsewhere() => throw NotSupported;

    [Answers("emailBindNoUIInterface", Event = "emailBindNoUIInterfaceResult")]
    Task<JsonObject> BindEmail(JsonObject param) => ChangeUser((data, user) => Bind(user, FindEmail(data, param)));

    [Answers("phoneBindNoUIInterface", Event = "phoneBindNoUIInterfaceResult")]
    Task<JsonObject> BindPhone(JsonObject param) => ChangeUser((data, user) => Bind(user, TakePhone(data, param)));

    void Bind(StoredUser user, StoredLogin bound)
    {
        if (bound.userId != "" && bound.userId != user.userId)
        {
            contested = (bound.type, bound.name);
            throw new Refusal(ErrorCode.AccountThirdAleardyBindError, "The login method is bound to another user.");
        }
        bound.userId = user.userId;
    }

    /// <summary>Resolves the last binding conflict. If "force" is set, the login method is moved to the current user.</summary>
    [Answers("handleBindErrorInterface")]
    Task<JsonObject> SettleContest(JsonObject param) =>
        ChangeUser(
            (data, user) =>
            {
                var (type, name) = contested;
                if (type != TypeIn(param) || data.logins.Find(bound => (bound.type, bound.name) == contested) is not { } found)
                    throw new Refusal(ErrorCode.AccountLinkReleaseNotHaveInfoError, "There is no binding conflict to resolve.");
                contested = default;
                if (param["force"]!.GetValue<bool>())
                    found.userId = user.userId;
            }
        );

    [Answers("unBindInterface")]
    Task<JsonObject> Unbind(JsonObject param) =>
        ChangeUser((data, user) => Unbind(data, user, bound => bound.type == TypeIn(param)));

    [Answers("unBindPhoneInterface", Event = "unBindPhoneInterfaceResult")]
    Task<JsonObject> UnbindPhone(JsonObject param) =>
        ChangeUser(
            (data, user) =>
            {
                StoredLogin phone = TakePhone(data, param);
                Unbind(data, user, bound => bound == phone);
            }
        );

    /// <summary>
    /// Removes login methods from a user. Users other than guests must keep at least one, so that they can log in again.
    /// </summary>
    static void Unbind(ProfileData data, StoredUser user, Predicate<StoredLogin> isMeant)
    {
        var bound = data.logins.FindAll(login => login.userId == user.userId);
        var ended = bound.FindAll(isMeant);
        if (ended.Count == 0)
            throw NotBound;
        if (ended.Count == bound.Count && user.type != QMUserType.QMUserTypeGuest)
            throw new Refusal(ErrorCode.AccountNotSupportUnBindError, "The last login method of a user cannot be removed.");
        foreach (StoredLogin login in ended)
            login.userId = "";
    }

    /// <summary>Changes the current user and returns the updated login.</summary>
    async Task<JsonObject> ChangeUser(Action<ProfileData, StoredUser> change)
    {
        var (userId, token) = (UserId, Json.Text(login?["token"]));
        login = await Platform.Profile.ChangeAsync(data =>
        {
            StoredUser user = data.Find(userId) ?? throw NotLoggedIn;
            change(data, user);
            return Login(data, user, token);
        });
        return login.DeepClone().AsObject();
    }

    static Refusal NotBound => new(ErrorCode.AccountLinkReleaseNotHaveInfoError, "The login method is not bound to this user.");
}
