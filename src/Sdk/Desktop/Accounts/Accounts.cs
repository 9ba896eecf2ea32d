using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Accounts))]

namespace Sdk.Desktop;

/// <summary>
/// The users of this device: login, logout and the list of known users. Players start as the guest of the device. After a logout
/// or a removal from the list, they can return to their account with a bound login method or with a code.
/// </summary>
sealed partial class Accounts : PlatformService
{
    /// <summary>The current login, or null.</summary>
    JsonObject? login;

    string UserId => login is null ? "" : Json.Text(login["userInfo"]!["userId"]);

    /// <summary>
    /// Logs in the last user, or the guest if there is none. The desktop has no panel for the selection, so the event for a
    /// closed panel follows immediately.
    /// </summary>
    [Answers("requestLogin", Event = "requestLoginResult", Then = "requestLoginPanelClosedResult")]
    Task<JsonObject> LogInWithPanel() => LogIn(data => LastUser(data) ?? Guest(data));

    [Answers("requestSwitchLogin", Event = "requestLoginResult", Then = "requestLoginPanelClosedResult")]
    Task<JsonObject> SwitchWithPanel() => LogIn(Guest);

    [Answers("requestCloudGameLogin", "requestCloudGameLoginV2", Event = "requestLoginResult")]
    Task<JsonObject> LogInToCloudGame() => LogInWithPanel();

    [Answers("requestLoginWithToken", Event = "requestLoginResult")]
    Task<JsonObject> LogInWithToken(JsonObject param) =>
        LogIn(data =>
            Tokens.Check(Platform.Servers, DataUtils.GetString(param, "token")) is { } userId && data.Find(userId) is { } user
                ? user
                : throw new Refusal(ErrorCode.AccountTokenError, "The token is not valid or has expired.")
        );

    [Answers("guestLoginInterface")]
    Task<JsonObject> LogInAsGuest() => LogIn(Guest);

    /// <summary>Creates a new guest, who replaces the previous guest of the device.</summary>
    [Answers("multiGuestLoginInterface")]
    Task<JsonObject> LogInAsNewGuest() => LogIn(MakeGuest);

    [Answers("authLoginInterface", Event = "authLoginInterfaceResult")]
    Task<JsonObject> LogInElsewhere(JsonObject param) =>
        TypeIn(param) == QMUserType.QMUserTypeGuest ? LogInAsGuest() : throw NotSupported;

    [Answers("switchLoginInterface")]
    Task<JsonObject> Switch(JsonObject param) =>
        LogIn(data => data.Find(DataUtils.GetString(param, "userId")) is { hidden: false } user ? user : throw Unknown);

    [Answers("autoLoginInterface", "autoLoginWithPoorNetworkInterface")]
    Task<JsonObject> LogInByItself() => LogIn(data => data.staysLoggedIn && LastUser(data) is { } user ? user : throw Unknown);

    [Answers("lastLoginInterface")]
    Task<JsonObject> LogInAgain() => LogIn(data => LastUser(data) ?? throw Unknown);

    [Answers("canAutoLoginInterface")]
    JsonNode CanLogInByItself() => Platform.Profile.Data is { staysLoggedIn: true } data && LastUser(data) is not null;

    [Answers("requestLoginState")]
    JsonNode IsLoggedIn() => login is not null;

    /// <summary>Returns whether no user has ever logged in on this device.</summary>
    [Answers("isFirstLogin")]
    JsonNode IsFirstLogin() => Platform.Profile.Data.users.Count == 0;

    [Answers("isCloudRuntime", "checkProtocolVersion", "requestIsZsdkAccount")]
    JsonNode No() => false;

    [Answers("requestSdkOpenId")]
    JsonNode OpenId() => Json.Text(login?["sdkOpenId"]);

    [Answers("querySdkOpenId")]
    JsonObject FindOpenId(JsonObject param) =>
        Platform.Profile.Data.Find(DataUtils.GetString(param, "userId")) is { } user
            ? new() { ["sdkOpenId"] = user.openId }
            : throw Unknown;

    [Answers("getLoginResultSync")]
    JsonObject LoginResult() => login?.DeepClone().AsObject() ?? [];

    [Answers("getLoginResultForCloudGame")]
    JsonObject LoginForCloudGame() =>
        login is null
            ? throw NotLoggedIn
            : new() { ["userType"] = login["userInfo"]!["userType"]!.DeepClone(), ["token"] = login["token"]!.DeepClone() };

    [Answers("requestLogout")]
    JsonObject LogOut()
    {
        string user = UserId;
        login = null;
        Remember(data => LeaveFor(data, user));
        return Ok;
    }

    [Answers("logoutAndSetTokenExpired")]
    async Task<JsonObject> LogOutForGood()
    {
        var (user, token) = (UserId, Json.Text(login?["token"]));
        login = null;
        return await RememberAsync(data =>
        {
            LeaveFor(data, user);
            if (token != "")
                Tokens.Expire(Platform.Servers, token);
        });
    }

    /// <summary>Disables automatic login, unless another client has logged in a different user since.</summary>
    static void LeaveFor(ProfileData data, string user) => data.staysLoggedIn &= user != "" && user != data.lastUserId;

    /// <summary>Releases the guest. The next guest login creates a new guest; the old one remains on the list of users.</summary>
    [Answers("requestReleaseGuest")]
    async Task<JsonObject> ReleaseGuest()
    {
        string released = await Platform.Profile.ChangeAsync(data =>
        {
            string guest = data.guestId != "" ? data.guestId : throw NoGuest;
            data.guestId = "";
            if (data.lastUserId == guest)
                data.lastUserId = "";
            return guest;
        });
        return new() { ["needLogout"] = released == UserId };
    }

    [Answers("historyUsersInterface")]
    JsonObject History()
    {
        ProfileData data = Platform.Profile.Data;
        var listed = data.users.Where(user => !user.hidden).OrderByDescending(user => user.loginTime);
        return new() { ["userInfos"] = new JsonArray([.. listed.Select(user => Describe(data, user))]) };
    }

    /// <summary>Removes a user from the list. The user reappears after a login with a bound login method or a code.</summary>
    [Answers("deleteUserInterface")]
    JsonNode Forget(JsonObject param)
    {
        string userId = DataUtils.GetString(param, "userId");
        if (Platform.Profile.Data.Find(userId) is not { hidden: false })
            return false;
        Remember(data =>
        {
            if (data.Find(userId) is { } user)
                user.hidden = true;
            if (data.guestId == userId)
                data.guestId = "";
            if (data.lastUserId == userId)
                data.staysLoggedIn = false;
        });
        return true;
    }

    /// <summary>
    /// Logs in the user that the function finds or creates. The login is saved before the game receives the answer. If the disk
    /// is full, only new users are rejected, because their progress would be lost.
    /// </summary>
    async Task<JsonObject> LogIn(Func<ProfileData, StoredUser> find)
    {
        JsonObject? known = null;
        try
        {
            login = await Platform.Profile.ChangeAsync(data =>
            {
                int users = data.users.Count;
                JsonObject found = Enter(data, find(data));
                known = data.users.Count == users ? found : null;
                return found;
            });
        }
        catch (Exception fault) when (known is not null && fault is IOException or UnauthorizedAccessException)
        {
            LogUtils.W($"Cannot save the login: {fault.Message}");
            login = known;
        }
        return login!.DeepClone().AsObject();
    }

    JsonObject Enter(ProfileData data, StoredUser user)
    {
        // The latest login must be first on the list, even if the clock was set back.
        user.loginTime = Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), data.users.Max(other => other.loginTime) + 1);
        user.hidden = false;
        (data.lastUserId, data.staysLoggedIn) = (user.userId, true);
        return Login(data, user, Tokens.Make(Platform.Servers, user.userId));
    }

    static JsonObject Login(ProfileData data, StoredUser user, string token) =>
        new()
        {
            ["token"] = token,
            ["sdkOpenId"] = user.openId,
            ["userInfo"] = Describe(data, user),
        };

    /// <summary>
    /// Returns the data of a user as JSON. A guest with a bound login method no longer counts as a guest, because games warn
    /// guests that only this device knows their account.
    /// </summary>
    static JsonObject Describe(ProfileData data, StoredUser user)
    {
        JsonNode[] bound = [.. data.logins.Where(login => login.userId == user.userId).Select(Describe)];
        return new()
        {
            ["userType"] = (int)user.type,
            ["isGuest"] = user.type == QMUserType.QMUserTypeGuest && bound.Length == 0,
            ["userId"] = user.userId,
            ["channel"] = "desktop",
            ["channelId"] = "desktop",
            ["connectInfos"] = new JsonArray(bound),
            ["loginTime"] = $"{user.loginTime}",
            ["accountCode"] = user.accountCode,
            ["cancelLogoff"] = false,
            ["nickName"] = user.nickName,
        };
    }

    static JsonNode Describe(StoredLogin bound) =>
        new JsonObject
        {
            ["puid"] = bound.puid,
            ["user_type"] = (int)bound.type,
            ["nickname"] = bound.name,
            ["avatar_url"] = "",
        };

    static StoredUser? LastUser(ProfileData data) => data.Find(data.lastUserId) is { hidden: false } user ? user : null;

    static StoredUser Guest(ProfileData data) => data.Find(data.guestId) ?? MakeGuest(data);

    static StoredUser MakeGuest(ProfileData data)
    {
        StoredUser guest = MakeUser(data, QMUserType.QMUserTypeGuest, "");
        data.guestId = guest.userId;
        return guest;
    }

    static StoredUser MakeUser(ProfileData data, QMUserType type, string name)
    {
        string userId = $"{RandomId.Number()}";
        var user = new StoredUser
        {
            userId = userId,
            openId = $"{RandomId.Number()}",
            type = type,
            nickName = name != "" ? name : $"{(type == QMUserType.QMUserTypeGuest ? "Guest" : "Player")} {userId[^4..]}",
        };
        data.users.Add(user);
        return user;
    }

    static QMUserType TypeIn(JsonObject param) => (QMUserType)DataUtils.GetInt(param, "type");

    static Refusal Unknown => new(ErrorCode.AccountNotHistoryUser, "The user is unknown on this device.");
    static Refusal NotLoggedIn => new(ErrorCode.AccountNotLoggedIn, "No user is logged in.");
    static Refusal NotSupported =>
        new(ErrorCode.AccountLoginWayNotSupportedError, "This login method is not supported on this device.");
    static Refusal NoGuest => new(ErrorCode.AccountUserNoHaveGuestForResetError, "This device has no guest.");
}
