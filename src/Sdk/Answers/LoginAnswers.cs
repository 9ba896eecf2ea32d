namespace QMSDK;

public sealed class QMUserInfo
{
    public QMUserType userType;
    public bool isGuest;
    public string? userId;
    public string? channel;
    public string? channelId;
    public List<QMConnectInfo>? connectInfos;
    public string? conflictUserId;
    public string? loginTime;
    public string? accountCode;
    public bool cancelLogoff;
    public string? nickName;
}

/// <summary>A login method that is bound to the user, such as an e-mail address or an account of another provider.</summary>
public sealed class QMConnectInfo
{
    public long puid;
    public QMUserType user_type;
    public string? nickname;
    public string? avatar_url;
}

public class LoginResultRet : CallbackResult
{
    public string? token;
    public string? sdkOpenId;
    public QMUserInfo? userInfo;
}

public sealed class BindLoginResultRet : LoginResultRet
{
    public int bindType;

    /// <summary>0 when the account was unbound.</summary>
    public int bindStatus;
}

public sealed class LoginWithPoorNetworkResultRet : LoginResultRet;

/// <summary>The data of the current login.</summary>
public sealed class LoginResultFullRet
{
    public string? token;
    public string? sdkOpenId;
    public QMUserInfo? userInfo;
}

public sealed class ResetGuestResult : CallbackResult
{
    public bool needLogout;
}

public sealed class HistoryUserResult : CallbackResult
{
    public List<QMUserInfo>? userInfos;
}

public sealed class QuerySdkOpenIdResult : CallbackResult
{
    public string? sdkOpenId;
}
