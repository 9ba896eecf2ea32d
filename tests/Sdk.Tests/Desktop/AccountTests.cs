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
    public void AGuestStaysTheSamePlayerUntilTheDeviceLetsHimGo()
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

        Result left = LogOut();
        Assert.True(left.IsSuccess && !Account.HasLogined && !Account.CanAutoLogin() && UserId == "");
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        Assert.Equal(guest.UserID, UserId);

        Assert.True(Ask<bool>(answer => Account.ResetGuest((result, needLogout) => answer(result.IsSuccess && needLogout))));
        Assert.False(Account.CanAutoLogin());
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        Assert.NotEqual(guest.UserID, UserId);
        Assert.Equal([UserId, guest.UserID], History());
        Assert.Equal(0, LogIn(() => Account.SwitchLogin(guest.UserID!)));
        Assert.Equal(guest.UserID, UserId);
    }

    [Fact]
    public void WhoeverLogsOutAndQuitsAtOnceIsLoggedOut()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        Account.Logout();
        Restart();
        Assert.False(Account.CanAutoLogin());
    }

    [Fact]
    public void ALoginThatIsOverByItsAnswerStillTellsWhoItWas()
    {
        LogIn(() =>
        {
            Account.LoginWithoutUI(AccountType.Guest);
            Account.Logout();
        });
        Assert.NotEqual("", LastLogin!.Value.Info!.OpenID);
    }

    [Fact]
    public void ALogoutLeavesAloneWhoHasLoggedInSinceInAnotherClient()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        var (own, ownAccount) = (Platform, Account);
        Restart();
        SendCode("+49123", PhoneOptType.LoginOrBind);
        LogIn(() => Account.LoginWithPhone("+49123", CodeFor("+49123")));
        DesktopUtils.Platform = own;
        ownAccount.Logout();
        Restart();
        Assert.True(Account.CanAutoLogin());
    }

    Result LogOut() =>
        Ask<Result>(answer =>
        {
            Account.LogoutEvent += result => answer(result);
            Account.Logout();
        });

    List<string?> History() =>
        Ask<List<string?>>(answer => Account.GetHistoryUsers((_, users) => answer([.. users.Select(user => user.UserID)])));

    [Fact]
    public void TwoLoginsAtOnceMakeOneGuestAndAreBothAnswered()
    {
        var logins = new List<AccountInfo?>();
        Account.LoginEvent += (_, info) => logins.Add(info);
        Account.LoginWithoutUI(AccountType.Guest);
        Account.LoginWithoutUI(AccountType.Guest);
        Account.LoginWithoutUI(AccountType.Google);
        FramesUntil(() => logins.Count == 3);
        Assert.Equal(2, logins.Count(info => info is not null && info.UserID == UserId));
        Assert.Single(Platform.Profile.Data.users);
    }

    [Fact]
    public void APlayerCanLogInThoughNothingCanBeStored()
    {
        Assert.Equal(0, LogIn(() => Account.LoginWithUI()));
        string player = UserId;
        // These directories have the effect of a full or read-only disk.
        Directory.CreateDirectory(ProfilePath + ".new");
        string turn = Path.ChangeExtension(ProfilePath, "lock");
        File.Delete(turn);
        Directory.CreateDirectory(turn);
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
        Directory.Delete(turn);
    }

    [Fact]
    public void WhoeverOpensThePanelForBindingGetsHisOwnAnswer()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        var told = new List<string>();
        foreach (string name in new[] { "first", "second" })
            Account.BindThirdPartyWithUI((_, _, _, _) => told.Add(name), () => told.Add(name + " closed"));
        FramesUntil(() => told.Count == 4);
        Assert.Equal(["first", "first closed", "second", "second closed"], told);
    }

    /// <summary>Operators edit the file, so the client must not change it.</summary>
    [Theory]
    [InlineData("""{"zones": []}""", "{0} has no tokenKey")]
    [InlineData("""{"tokenKey": "my secret!"}""", "{0} has no tokenKey")]
    [InlineData("""{"tokenKey": "AAAA", "zones": [""", "Cannot read {0}: ")]
    [InlineData("""{"tokenKey": "AAAA", "zones": [], "zones": []}""", "Cannot read {0}: ")]
    public void NobodyLogsInWithoutAKeyForTokens(string content, string complaint)
    {
        string servers = Path.Combine(Path.GetDirectoryName(ProfilePath)!, "servers.json");
        File.WriteAllText(servers, content);
        Assert.NotEqual(0, LogIn(() => Account.LoginWithoutUI(AccountType.Guest)));
        Assert.Contains(string.Format(complaint, servers), TakeProblem());
        Assert.Equal(content, File.ReadAllText(servers));
    }

    [Fact]
    public void AnEmailAddressBringsAPlayerBack()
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
        Assert.Empty(History());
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
        Assert.Equal(0, Ask<int>(answer => Account.ForceMultipleBind(true, (result, _) => answer(result.Error))));
        Assert.Single(Account.GetLoginRecord().BindedUserInfoCollection!);
        Assert.Equal(0, Ask<int>(answer => Account.Unbind(AccountType.Email, (result, _) => answer(result.Error))));
        Assert.Empty(Account.GetLoginRecord().BindedUserInfoCollection!);

        string stored = File.ReadAllText(ProfilePath);
        Assert.False(stored.Contains("first") || stored.Contains("second"));

        int Bind(string password) =>
            Ask<int>(answer => Account.BindEmailWithoutUI(Email, password, (result, _) => answer(result.Error)));
    }

    void Register(string password, EmailOptType purpose)
    {
        Assert.Equal(0, Ask<int>(answer => Account.SendEmailCode(Email, purpose, result => answer(result.Error))));
        string code = CodeFor(Email);
        Assert.Equal(ErrorCode.AccountEmailCodeError, Set("none"));
        Assert.Equal(0, Set(code));
        Assert.Equal(ErrorCode.AccountEmailCodeError, Set(code));

        int Set(string given) =>
            Ask<int>(answer => Account.SetEmailPassword(purpose, Email, given, password, result => answer(result.Error)));
    }

    [Fact]
    public void ATelephoneNumberIsAnAccountOfItsOwn()
    {
        const string Number = "+49123";
        const string Other = "+49456";
        Assert.Equal(ErrorCode.AccountParameterError, LogIn(() => Account.LoginWithPhone("+49 123", "")));
        SendCode("+49 123", PhoneOptType.LoginOrBind);
        Assert.Equal(0, LogIn(() => Account.LoginWithPhone(Number, CodeFor(Number) + " ")));
        Assert.Equal(AccountType.Phone, Account.GetLoginRecord().AccountType);
        // A player's only login method cannot be removed.
        Assert.Equal(ErrorCode.AccountNotSupportUnBindError, Unbind());
        SendCode(Other, PhoneOptType.LoginOrBind);
        Assert.Equal(
            0,
            Ask<int>(answer => Account.BindPhoneWithoutUI(Other, CodeFor(Other), (result, _) => answer(result.Error)))
        );
        Assert.Equal(0, Unbind());
        Assert.Equal(Other, Assert.Single(Account.GetLoginRecord().BindedUserInfoCollection!).NickName);

        int Unbind()
        {
            SendCode(Number, PhoneOptType.Unbind);
            return Ask<int>(answer => Account.UnbindPhone(Number, CodeFor(Number), (result, _) => answer(result.Error)));
        }
    }

    void SendCode(string number, PhoneOptType purpose) =>
        Assert.Equal(0, Ask<int>(answer => Account.SendSMSCode(number, purpose, result => answer(result.Error))));

    /// <summary>Few players see a terminal.</summary>
    [Fact]
    public void ASentCodeStandsOnTheScreenUntilItIsUsed()
    {
        var codes = new SentCodes();
        codes.Send("110", 0);
        Label screen = SceneObject.FindComponent<Label>()!;
        Assert.Matches("^[0-9]{6} is the code for 110$", screen.text);
        Assert.True(codes.Take("110", 0, screen.text[..6]));
        FramesUntil(() => !screen.Exists());
    }

    [Fact]
    public void CodesBringAPlayerBackAfterHisDeviceForgotHim()
    {
        LogIn(() => Account.LoginWithoutUI(AccountType.Guest));
        string guest = UserId;
        var (id, code) = Ask<(string?, string?)>(answer =>
            Account.GenerateSuccessionCode("", (_, id, code) => answer((id, code)))
        );
        var (name, password) = Ask<(string?, string?)>(answer =>
            Account.CreateAccountCode("secret", (_, name, password) => answer((name, password)))
        );
        Assert.Equal("", password);
        Assert.Equal(
            ErrorCode.AccountParameterError,
            Ask<int>(answer => Account.ModifyAccountPassword("new", "wrong", (result, _, _) => answer(result.Error)))
        );
        Assert.Equal(0, Ask<int>(answer => Account.ModifyAccountPassword("new", (result, _, _) => answer(result.Error))));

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
            Ask<(string?, string?)>(answer => Account.QuerySuccessionCode((_, id, code) => answer((id, code))))
        );
    }

    [Fact]
    public void ATokenIsGoodUntilThePlayerEndsIt()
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
        Assert.Equal(0, Ask<int>(answer => QMSDKMgr.instance.SDK.SdkLogoutAndSetTokenExpired(result => answer(result.code))));
        foreach (string ended in new[] { token, latest, "", "a.b.c" })
            Assert.Equal(ErrorCode.AccountTokenError, LogIn(() => Account.LoginWithToken(AccountType.Guest, ended)));
        Assert.Equal(0, LogIn(() => Account.LoginWithoutUI(AccountType.Guest)));
        Assert.Equal(0, LogIn(() => Account.LoginWithToken(AccountType.Guest, Account.GetLoginRecord().Token!)));
    }

    [Fact]
    public void ConsentIsGivenAndTakenBack()
    {
        foreach (bool given in new[] { true, false })
        {
            Assert.Equal(0, Ask<int>(answer => Account.ModifyCookieUseStatus(given, result => answer(result.Error))));
            Account.ModifyAgeGateStatus(given);
            Restart();
            Assert.Equal(given, Ask<bool>(answer => Account.QueryIsCookieUsed((_, used) => answer(used))));
            Assert.Equal(given, Account.HasPassedAgeGate());
        }
    }
}
