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

    string UserId => login is null ? "" : Json.ToText(login["userInfo"]!["userId"]);

    /// <summary>
    /// Logs in the last user, or the guest if there is none. The desktop has no panel for the selection, so the event for a
    /// closed panel follows immediately.
    /// </summary>
    [Answers("requestLogin", Event = "requestLoginResult", NextEvent = "requestLoginPanelClosedResult")]
    Task<JsonObject> LogInWithPanel() => LogIn(data => GetLastUser(data) ?? GetGuest(data));

    [Answers("requestSwitchLogin", Event = "requestLoginResult", NextEvent = "requestLoginPanelClosedResult")]
    Task<JsonObject> SwitchWithPanel() => LogIn(GetGuest);

    [Answers("requestCloudGameLogin", "requestCloudGameLoginV2", Event = "requestLoginResult")]
    Task<JsonObject> LogInToCloudGame() => LogInWithPanel();

    [Answers("requestLoginWithToken", Event = "requestLoginResult")]
    Task<JsonObject> LogInWithToken(JsonObject param) =>
        LogIn(data =>
            LoginTokens.GetUserId(Platform.Servers, DataUtils.GetString(param, "token")) is { } userId
            && data.FindUser(userId) is { } user
                ? user
                : throw new RequestException(ErrorCode.AccountTokenError, "The token is not valid or has expired.")
        );

    [Answers("guestLoginInterface")]
    Task<JsonObject> LogInAsGuest() => LogIn(GetGuest);

    /// <summary>Creates a new guest, who replaces the previous guest of the device.</summary>
    [Answers("multiGuestLoginInterface")]
    Task<JsonObject> LogInAsNewGuest() => LogIn(CreateGuest);

    [Answers("authLoginInterface", Event = "authLoginInterfaceResult")]
    Task<JsonObject> LogInWithAccountType(JsonObject param) =>
        GetUserType(param) == QMUserType.QMUserTypeGuest ? LogInAsGuest() : throw NotSupportedError;

    [Answers("switchLoginInterface")]
    Task<JsonObject> SwitchUser(JsonObject param) =>
        LogIn(data =>
            data.FindUser(DataUtils.GetString(param, "userId")) is { hidden: false } user ? user : throw UnknownUserError
        );

    [Answers("autoLoginInterface", "autoLoginWithPoorNetworkInterface")]
    Task<JsonObject> LogInAutomatically() =>
        LogIn(data => data.staysLoggedIn && GetLastUser(data) is { } user ? user : throw UnknownUserError);

    [Answers("lastLoginInterface")]
    Task<JsonObject> LogInLastUser() => LogIn(data => GetLastUser(data) ?? throw UnknownUserError);

    [Answers("canAutoLoginInterface")]
    JsonNode CanLogInAutomatically() => Platform.Profile.Data is { staysLoggedIn: true } data && GetLastUser(data) is not null;

    [Answers("requestLoginState")]
    JsonNode IsLoggedIn() => login is not null;

    /// <summary>Returns whether no user has ever logged in on this device.</summary>
    [Answers("isFirstLogin")]
    JsonNode IsFirstLogin() => Platform.Profile.Data.users.Count == 0;

    [Answers("isCloudRuntime", "checkProtocolVersion", "requestIsZsdkAccount")]
    JsonNode ReturnFalse() => false;

    [Answers("requestSdkOpenId")]
    JsonNode OpenId() => Json.ToText(login?["sdkOpenId"]);

    [Answers("querySdkOpenId")]
    JsonObject FindOpenId(JsonObject param) =>
        Platform.Profile.Data.FindUser(DataUtils.GetString(param, "userId")) is { } user
            ? new() { ["sdkOpenId"] = user.openId }
            : throw UnknownUserError;

    [Answers("getLoginResultSync")]
    JsonObject GetLoginResult() => login?.DeepClone().AsObject() ?? [];

    [Answers("getLoginResultForCloudGame")]
    JsonObject GetCloudGameLogin() =>
        login is null
            ? throw NotLoggedInError
            : new() { ["userType"] = login["userInfo"]!["userType"]!.DeepClone(), ["token"] = login["token"]!.DeepClone() };

    [Answers("requestLogout")]
    JsonObject LogOut()
    {
        string userId = UserId;
        login = null;
        ChangeProfile(data => DisableAutomaticLogin(data, userId));
        return Ok;
    }

    [Answers("logoutAndSetTokenExpired")]
    async Task<JsonObject> LogOutAndExpireToken()
    {
        var (userId, token) = (UserId, Json.ToText(login?["token"]));
        login = null;
        return await ChangeProfileAsync(data =>
        {
            DisableAutomaticLogin(data, userId);
            if (token != "")
                LoginTokens.Expire(Platform.Servers, token);
        });
    }

    /// <summary>Disables automatic login, unless another client has logged in a different user in the meantime.</summary>
    static void DisableAutomaticLogin(ProfileData data, string userId) =>
        data.staysLoggedIn &= userId != "" && userId != data.lastUserId;

    /// <summary>
    /// Releases the guest. The next guest login creates a new guest; the released guest remains on the list of users.
    /// </summary>
    [Answers("requestReleaseGuest")]
    async Task<JsonObject> ReleaseGuest()
    {
        string releasedId = await Platform.Profile.ChangeAsync(data =>
        {
            string guestId = data.guestId != "" ? data.guestId : throw NoGuestError;
            data.guestId = "";
            if (data.lastUserId == guestId)
                data.lastUserId = "";
            return guestId;
        });
        return new() { ["needLogout"] = releasedId == UserId };
    }

    [Answers("historyUsersInterface")]
    JsonObject GetKnownUsers()
    {
        ProfileData data = Platform.Profile.Data;
        var visibleUsers = data.users.Where(user => !user.hidden).OrderByDescending(user => user.loginTime);
        return new() { ["userInfos"] = new JsonArray([.. visibleUsers.Select(user => Describe(data, user))]) };
    }

    /// <summary>Removes a user from the list. The user reappears after a login with a bound login method or a code.</summary>
    [Answers("deleteUserInterface")]
    JsonNode RemoveUser(JsonObject param)
    {
        string userId = DataUtils.GetString(param, "userId");
        if (Platform.Profile.Data.FindUser(userId) is not { hidden: false })
            return false;
        ChangeProfile(data =>
        {
            if (data.FindUser(userId) is { } user)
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
        JsonObject? existingLogin = null;
        try
        {
            login = await Platform.Profile.ChangeAsync(data =>
            {
                int userCount = data.users.Count;
                JsonObject newLogin = CompleteLogin(data, find(data));
                existingLogin = data.users.Count == userCount ? newLogin : null;
                return newLogin;
            });
        }
        catch (Exception exception) when (existingLogin is not null && exception is IOException or UnauthorizedAccessException)
        {
            LogUtils.W($"Cannot save the login: {exception.Message}");
            login = existingLogin;
        }
        return login!.DeepClone().AsObject();
    }

    JsonObject CompleteLogin(ProfileData data, StoredUser user)
    {
        // The latest login must be first on the list, even if the clock was set back.
        user.loginTime = Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), data.users.Max(other => other.loginTime) + 1);
        user.hidden = false;
        (data.lastUserId, data.staysLoggedIn) = (user.userId, true);
        return DescribeLogin(data, user, LoginTokens.Create(Platform.Servers, user.userId));
    }

    static JsonObject DescribeLogin(ProfileData data, StoredUser user, string token) =>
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
        JsonNode[] loginMethods = [.. data.logins.Where(login => login.userId == user.userId).Select(Describe)];
        return new()
        {
            ["userType"] = (int)user.type,
            ["isGuest"] = user.type == QMUserType.QMUserTypeGuest && loginMethods.Length == 0,
            ["userId"] = user.userId,
            ["channel"] = "desktop",
            ["channelId"] = "desktop",
            ["connectInfos"] = new JsonArray(loginMethods),
            ["loginTime"] = $"{user.loginTime}",
            ["accountCode"] = user.accountCode,
            ["cancelLogoff"] = false,
            ["nickName"] = user.nickName,
        };
    }

    static JsonNode Describe(StoredLogin loginMethod) =>
        new JsonObject
        {
            ["puid"] = loginMethod.puid,
            ["user_type"] = (int)loginMethod.type,
            ["nickname"] = loginMethod.name,
            ["avatar_url"] = "",
        };

    static StoredUser? GetLastUser(ProfileData data) => data.FindUser(data.lastUserId) is { hidden: false } user ? user : null;

    static StoredUser GetGuest(ProfileData data) => data.FindUser(data.guestId) ?? CreateGuest(data);

    static StoredUser CreateGuest(ProfileData data)
    {
        StoredUser guest = CreateUser(data, QMUserType.QMUserTypeGuest, "");
        data.guestId = guest.userId;
        return guest;
    }

    static StoredUser CreateUser(ProfileData data, QMUserType type, string name)
    {
        string userId = $"{RandomId.CreateNumber()}";
        var user = new StoredUser
        {
            userId = userId,
            openId = $"{RandomId.CreateNumber()}",
            type = type,
            nickName = name != "" ? name : $"{(type == QMUserType.QMUserTypeGuest ? "Guest" : "Player")} {userId[^4..]}",
        };
        data.users.Add(user);
        return user;
    }

    static QMUserType GetUserType(JsonObject param) => (QMUserType)DataUtils.GetInt(param, "type");

    static RequestException UnknownUserError => new(ErrorCode.AccountNotHistoryUser, "The user is unknown on this device.");
    static RequestException NotLoggedInError => new(ErrorCode.AccountNotLoggedIn, "No user is logged in.");
    static RequestException NotSupportedError =>
        new(ErrorCode.AccountLoginWayNotSupportedError, "This login method is not supported on this device.");
    static RequestException NoGuestError => new(ErrorCode.AccountUserNoHaveGuestForResetError, "This device has no guest.");
}
