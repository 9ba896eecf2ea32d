using Engine;
using Engine.UI;
using QMSDK;
using QSDK;
using Sdk.Desktop;
using UNBridgeLib;

namespace SdkTests.Desktop;

public sealed class AccountTests : PlatformTest
{
    const string Email = "ann@example.org";

    [Fact]
    public void GuestKeepsAccountUntilReset()
    {
        Assert.False(Account.HasLogined || Account.CanAutoLogin());
        Assert.Equal(ErrorCode.AccountNotHistoryUser, LogIn(() => Account.LoginWithoutUI(AccountType.Auto)));
        Assert.Equal(0, LogIn(() => Account.LoginWithoutUI(AccountType.Guest)));
        AccountInfo guest = Account.GetLoginRecord();
        Assert.True(guest.IsGuest && Account.HasLogined && guest.AccountType == AccountType.Guest);
        Assert.True(guest is { OpenID.Length: > 0, nickName.Length: > 0, UserID.Length: 19, Token.Length: < 512 });

        Restart();
        Assert.False(Account.HasLogined);
        Assert.Equal(0, LogIn(() => Account.LoginWithoutUI(AccountType.Auto)));
        Assert.Equal((guest.UserID, guest.OpenID), (UserId, Account.GetLoginRecord().OpenID));

        Result logoutResult = LogOut();
        Assert.True(logoutResult.IsSuccess && !Account.HasLogined && !Account.CanAutoLogin() && UserId == "");
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        Assert.Equal(guest.UserID, UserId);

        Assert.True(
            WaitForResult<bool>(complete => Account.ResetGuest((result, needLogout) => complete(result.IsSuccess && needLogout)))
        );
        Assert.False(Account.CanAutoLogin());
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        Assert.NotEqual(guest.UserID, UserId);
        Assert.Equal([UserId, guest.UserID], GetHistory());
        Assert.Equal(0, LogIn(() => Account.SwitchLogin(guest.UserID!)));
        Assert.Equal(guest.UserID, UserId);
    }

    [Fact]
    public void LogoutPersistsAfterImmediateRestart()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        Account.Logout();
        Restart();
        Assert.False(Account.CanAutoLogin());
    }

    [Fact]
    public void LoginResultContainsAccountAfterEarlyLogout()
    {
        LogIn(() =>
        {
            Account.LoginWithoutUI(AccountType.Guest);
            Account.Logout();
        });
        Assert.NotEqual("", LastLogin!.Value.Info!.OpenID);
    }

    [Fact]
    public void LogoutKeepsLaterLoginOfOtherClient()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        var (firstPlatform, firstAccount) = (Platform, Account);
        Restart();
        SendCode("+49123", PhoneOptType.LoginOrBind);
        LogIn(() => Account.LoginWithPhone("+49123", GetSentCode("+49123")));
        DesktopUtils.Platform = firstPlatform;
        firstAccount.Logout();
        Restart();
        Assert.True(Account.CanAutoLogin());
    }

    Result LogOut() =>
        WaitForResult<Result>(complete =>
        {
            Account.LogoutEvent += result => complete(result);
            Account.Logout();
        });

    List<string?> GetHistory() =>
        WaitForResult<List<string?>>(complete =>
            Account.GetHistoryUsers((_, users) => complete([.. users.Select(user => user.UserID)]))
        );

    [Fact]
    public void ConcurrentLoginsCreateOneGuest()
    {
        var logins = new List<AccountInfo?>();
        Account.LoginEvent += (_, info) => logins.Add(info);
        Account.LoginWithoutUI(AccountType.Guest);
        Account.LoginWithoutUI(AccountType.Guest);
        Account.LoginWithoutUI(AccountType.Google);
        RunFramesUntil(() => logins.Count == 3);
        Assert.Equal(2, logins.Count(info => info is not null && info.UserID == UserId));
        Assert.Single(Platform.Profile.Data.users);
    }

    [Fact]
    public void LoginWorksWithoutWritableStorage()
    {
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        string player = UserId;
        // These directories have the effect of a full or read-only disk.
        Directory.CreateDirectory(ProfilePath + ".new");
        string lockFile = Path.ChangeExtension(ProfilePath, "lock");
        File.Delete(lockFile);
        Directory.CreateDirectory(lockFile);
        Restart();
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        Assert.Equal((player, true), (UserId, Account.HasLogined));
        Assert.Contains("Cannot save the login", TakeProblem());
        string device = new AppService().DeviceID;
        Assert.Equal((true, device), (device.Length > 0, new AppService().DeviceID));
        Assert.Contains("Cannot save the IDs", TakeProblem());
        Assert.True(LogOut().IsSuccess);
        Platform.Profile.Save();
        Assert.Contains("Cannot write", TakeProblem());
        // Make the paths writable again, so that no background write is pending when the directory is deleted.
        Directory.Delete(ProfilePath + ".new");
        Directory.Delete(lockFile);
    }

    [Fact]
    public void EachBindingPanelReportsToItsCaller()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        var events = new List<string>();
        foreach (string name in new[] { "first", "second" })
            Account.BindThirdPartyWithUI((_, _, _, _) => events.Add(name), () => events.Add(name + " closed"));
        RunFramesUntil(() => events.Count == 4);
        Assert.Equal(["first", "first closed", "second", "second closed"], events);
    }

    /// <summary>Operators edit the server file, so the client must not change it, even if the token key is missing.</summary>
    [Theory]
    [InlineData("""{"zones": []}""", "{0} has no tokenKey")]
    [InlineData("""{"tokenKey": "my secret!"}""", "{0} has no tokenKey")]
    [InlineData("""{"tokenKey": "AAAA", "zones": [""", "Cannot read {0}: ")]
    [InlineData("""{"tokenKey": "AAAA", "zones": [], "zones": []}""", "Cannot read {0}: ")]
    public void LoginFailsWithoutTokenKey(string content, string expectedError)
    {
        string servers = Path.Combine(Path.GetDirectoryName(ProfilePath)!, "servers.json");
        File.WriteAllText(servers, content);
        Assert.NotEqual(0, LogIn(() => Account.LoginWithoutUI(AccountType.Guest)));
        Assert.Contains(string.Format(expectedError, servers), TakeProblem());
        Assert.Equal(content, File.ReadAllText(servers));
    }

    [Fact]
    public void EmailAccountCanBeBoundAndRestored()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        string guest = UserId;
        Assert.Equal(ErrorCode.AccountParameterError, Bind("first"));
        Register("first", EmailOptType.REGISTER);
        Assert.Equal(0, Bind("first"));
        UserDetailInfo bound = Assert.Single(Account.GetLoginRecord().BindedUserInfoCollection!);
        Assert.Equal((AccountType.Email, Email), (bound.AccountType, bound.NickName));
        Assert.False(Account.GetLoginRecord().IsGuest);

        Assert.True(Account.DeleteHistoryUser(guest));
        Assert.Empty(GetHistory());
        Register("second", EmailOptType.FORGET_PASSWORD);
        Restart();
        Assert.Equal(ErrorCode.AccountParameterError, LogIn(() => Account.LoginWithEmail(Email, "first")));
        Assert.Equal("", UserId);
        Assert.Equal(0, LogIn(() => Account.LoginWithEmail(" ANN@example.org", "second")));
        Assert.Equal(guest, UserId);

        // An address belongs to one player, unless another player forces the change.
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        Assert.NotEqual(guest, UserId);
        Assert.Equal(ErrorCode.AccountThirdAleardyBindError, Bind("second"));
        Assert.Equal(0, WaitForResult<int>(complete => Account.ForceMultipleBind(true, (result, _) => complete(result.Error))));
        Assert.Single(Account.GetLoginRecord().BindedUserInfoCollection!);
        Assert.Equal(0, WaitForResult<int>(complete => Account.Unbind(AccountType.Email, (result, _) => complete(result.Error))));
        Assert.Empty(Account.GetLoginRecord().BindedUserInfoCollection!);

        string profileText = File.ReadAllText(ProfilePath);
        Assert.False(profileText.Contains("first") || profileText.Contains("second"));

        int Bind(string password) =>
            WaitForResult<int>(complete => Account.BindEmailWithoutUI(Email, password, (result, _) => complete(result.Error)));
    }

    void Register(string password, EmailOptType purpose)
    {
        Assert.Equal(0, WaitForResult<int>(complete => Account.SendEmailCode(Email, purpose, result => complete(result.Error))));
        string code = GetSentCode(Email);
        Assert.Equal(ErrorCode.AccountEmailCodeError, SetPassword("none"));
        Assert.Equal(0, SetPassword(code));
        Assert.Equal(ErrorCode.AccountEmailCodeError, SetPassword(code));

        int SetPassword(string enteredCode) =>
            WaitForResult<int>(complete =>
                Account.SetEmailPassword(purpose, Email, enteredCode, password, result => complete(result.Error))
            );
    }

    [Fact]
    public void PhoneNumberIsSeparateAccount()
    {
        const string Number = "+49123";
        const string Other = "+49456";
        Assert.Equal(ErrorCode.AccountParameterError, LogIn(() => Account.LoginWithPhone("+49 123", "")));
        SendCode("+49 123", PhoneOptType.LoginOrBind);
        Assert.Equal(0, LogIn(() => Account.LoginWithPhone(Number, GetSentCode(Number) + " ")));
        Assert.Equal(AccountType.Phone, Account.GetLoginRecord().AccountType);
        // A player's only login method cannot be removed.
        Assert.Equal(ErrorCode.AccountNotSupportUnBindError, Unbind());
        SendCode(Other, PhoneOptType.LoginOrBind);
        Assert.Equal(
            0,
            WaitForResult<int>(complete =>
                Account.BindPhoneWithoutUI(Other, GetSentCode(Other), (result, _) => complete(result.Error))
            )
        );
        Assert.Equal(0, Unbind());
        Assert.Equal(Other, Assert.Single(Account.GetLoginRecord().BindedUserInfoCollection!).NickName);

        int Unbind()
        {
            SendCode(Number, PhoneOptType.Unbind);
            return WaitForResult<int>(complete =>
                Account.UnbindPhone(Number, GetSentCode(Number), (result, _) => complete(result.Error))
            );
        }
    }

    void SendCode(string number, PhoneOptType purpose) =>
        Assert.Equal(0, WaitForResult<int>(complete => Account.SendSMSCode(number, purpose, result => complete(result.Error))));

    /// <summary>Confirmation codes must be shown on the screen, because few players see a terminal.</summary>
    [Fact]
    public void SentCodeIsShownUntilUsed()
    {
        var codes = new ConfirmationCodes();
        codes.Send("110", 0);
        Label screen = SceneObject.FindComponent<Label>()!;
        Assert.Matches("^[0-9]{6} is the code for 110$", screen.text);
        Assert.True(codes.TryUse("110", 0, screen.text[..6]));
        RunFramesUntil(() => !screen.Exists());
    }

    [Fact]
    public void SuccessionAndAccountCodesRestorePlayer()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        string guest = UserId;
        var (id, code) = WaitForResult<(string?, string?)>(complete =>
            Account.GenerateSuccessionCode("", (_, id, code) => complete((id, code)))
        );
        var (name, password) = WaitForResult<(string?, string?)>(complete =>
            Account.CreateAccountCode("secret", (_, name, password) => complete((name, password)))
        );
        Assert.Equal("", password);
        Assert.Equal(
            ErrorCode.AccountParameterError,
            WaitForResult<int>(complete =>
                Account.ModifyAccountPassword("new", "wrong", (result, _, _) => complete(result.Error))
            )
        );
        Assert.Equal(
            0,
            WaitForResult<int>(complete => Account.ModifyAccountPassword("new", (result, _, _) => complete(result.Error)))
        );

        Account.DeleteHistoryUser(guest);
        Restart();
        Assert.Equal(ErrorCode.AccountNotHistoryUser, LogIn(() => Account.SwitchLogin(guest)));
        Assert.Equal(ErrorCode.AccountParameterError, LogIn(() => Account.LoginWithSuccessionCode(id!, "0")));
        Assert.Equal(0, LogIn(() => Account.LoginWithSuccessionCode($" {id}", code + "\n")));
        Assert.Equal(guest, UserId);
        Assert.Equal(ErrorCode.AccountParameterError, LogIn(() => Account.LoginWithAccountCode(name!, "secret")));
        Assert.Equal(0, LogIn(() => Account.LoginWithAccountCode(name!, "new")));
        Assert.Equal(
            (id, code),
            WaitForResult<(string?, string?)>(complete => Account.QuerySuccessionCode((_, id, code) => complete((id, code))))
        );
    }

    [Fact]
    public void TokenIsValidUntilPlayerRevokesIt()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        var (guest, token) = (UserId, Account.GetLoginRecord().Token!);
        Restart();
        Assert.Equal(0, LogIn(() => Account.LoginWithToken(AccountType.Guest, token)));
        Assert.Equal(guest, UserId);
        Assert.Equal(
            ErrorCode.AccountTokenError,
            LogIn(() => Account.LoginWithToken(AccountType.Guest, token.Replace(guest, "1000000000000000000")))
        );
        string latest = Account.GetLoginRecord().Token!;
        Assert.Equal(
            0,
            WaitForResult<int>(complete => QMSDKMgr.instance.SDK.SdkLogoutAndSetTokenExpired(result => complete(result.code)))
        );
        foreach (string invalidToken in new[] { token, latest, "", "a.b.c" })
            Assert.Equal(ErrorCode.AccountTokenError, LogIn(() => Account.LoginWithToken(AccountType.Guest, invalidToken)));
        Assert.Equal(0, LogIn(() => Account.LoginWithoutUI(AccountType.Guest)));
        Assert.Equal(0, LogIn(() => Account.LoginWithToken(AccountType.Guest, Account.GetLoginRecord().Token!)));
    }

    [Fact]
    public void ConsentCanBeGivenAndWithdrawn()
    {
        foreach (bool isGiven in new[] { true, false })
        {
            Assert.Equal(
                0,
                WaitForResult<int>(complete => Account.ModifyCookieUseStatus(isGiven, result => complete(result.Error)))
            );
            Account.ModifyAgeGateStatus(isGiven);
            Restart();
            Assert.Equal(isGiven, WaitForResult<bool>(complete => Account.QueryIsCookieUsed((_, used) => complete(used))));
            Assert.Equal(isGiven, Account.HasPassedAgeGate());
        }
    }
}
