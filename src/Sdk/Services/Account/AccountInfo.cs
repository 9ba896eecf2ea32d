using Engine;
using QMSDK;

namespace QSDK;

/// <summary>A user of the game, with the data of the login.</summary>
[ScriptApi]
public sealed class AccountInfo
{
    public AccountType AccountType;
    public string? OpenID;

    /// <summary>The login token. Game servers use it to identify the user.</summary>
    public string? Token;
    public string? UserID;
    public bool IsGuest;
    public string? LoginTime;
    public List<UserDetailInfo>? BindedUserInfoCollection;
    public bool CancelLogoff;
    public string? nickName;

    public AccountInfo() { }

    internal AccountInfo(string? token, QMUserInfo? user, string? openId = "")
        : this(user)
    {
        (Token, OpenID) = (token, openId);
        UserID ??= "";
    }

    internal AccountInfo(QMUserInfo? user)
    {
        BindedUserInfoCollection = [.. (user?.connectInfos ?? []).Select(account => new UserDetailInfo(account))];
        if (user is null)
            return;
        (AccountType, IsGuest, UserID) = (user.userType.ToAccountType(), user.isGuest, user.userId);
        (LoginTime, CancelLogoff, nickName) = (user.loginTime, user.cancelLogoff, user.nickName);
    }
}

/// <summary>A login method that is bound to a user, for example an e-mail address or an account of another provider.</summary>
[ScriptApi]
public sealed class UserDetailInfo
{
    public long PassportUserID;
    public AccountType AccountType;
    public string? NickName;
    public string? AvatarUrl;

    public UserDetailInfo() { }

    internal UserDetailInfo(QMConnectInfo account) =>
        (PassportUserID, AccountType, NickName, AvatarUrl) = (
            account.puid,
            account.user_type.ToAccountType(),
            account.nickname,
            account.avatar_url
        );
}

[ScriptApi]
public sealed class AccountInfoForCloudGame
{
    public AccountType AccountType;
    public string? Token;
}
