using System.Text.Json.Nodes;
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// What is bound to the user who is logged in. Only e-mail addresses and telephone numbers can be; accounts of other companies cannot.
sealed partial class Accounts
{
    /// <summary>What was to be bound last and belongs to somebody else.</summary>
    (QMUserType Type, string Name) contested;

    /// <summary>There is no panel in which the player could choose what to bind.</summary>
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
            throw new Refusal(ErrorCode.AccountThirdAleardyBindError, "This is bound to another user.");
        }
        bound.userId = user.userId;
    }

    /// <summary>Takes from another user what belongs to him, or leaves it there.</summary>
    [Answers("handleBindErrorInterface")]
    Task<JsonObject> SettleContest(JsonObject param) =>
        ChangeUser(
            (data, user) =>
            {
                var (type, name) = contested;
                if (type != TypeIn(param) || data.logins.Find(bound => (bound.type, bound.name) == contested) is not { } found)
                    throw new Refusal(ErrorCode.AccountLinkReleaseNotHaveInfoError, "Nothing waits to be bound.");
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

    /// <summary>Whoever is no guest keeps one way back to his account.</summary>
    static void Unbind(ProfileData data, StoredUser user, Predicate<StoredLogin> isMeant)
    {
        var bound = data.logins.FindAll(login => login.userId == user.userId);
        var ended = bound.FindAll(isMeant);
        if (ended.Count == 0)
            throw NotBound;
        if (ended.Count == bound.Count && user.type != QMUserType.QMUserTypeGuest)
            throw new Refusal(ErrorCode.AccountNotSupportUnBindError, "The user could not log in any more.");
        foreach (StoredLogin login in ended)
            login.userId = "";
    }

    /// <summary>Changes the user who is logged in, and answers with the login as it is now.</summary>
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

    static Refusal NotBound => new(ErrorCode.AccountLinkReleaseNotHaveInfoError, "That is not bound to this user.");
}
