using Engine;
using QSDK;
using Sdk.Desktop;
using Tests;
using UNBridgeLib;

namespace SdkTests.Desktop;

/// <summary>The base class for tests that use the platform side of a desktop. Each test starts with a new device.</summary>
public abstract class PlatformTest : SdkTest
{
    readonly TempFolder folder = new();
    readonly Dictionary<string, string> codes = [];
    readonly List<DesktopPlatform> opened = [];

    protected PlatformTest()
    {
        TestDesktop.Prepare();
        UNBridge.InitBridge();
        BridgeCore.StartTimer();
        GLog.Level = QSDK.LogLevel.Error;
        Restart();
    }

    internal DesktopPlatform Platform { get; private set; } = null!;
    protected AccountQuorvaneService Account { get; private set; } = null!;
    protected string ProfilePath => folder["profile.json"];

    /// <summary>Simulates a restart of the client.</summary>
    protected void Restart()
    {
        Platform?.Profile.Save();
        DesktopUtils.Platform = Platform = Open();
        Account = new();
        Account.LoginEvent += (result, info) => LastLogin = (result, info);
    }

    /// <summary>Creates the platform side of a client that has just started, with the same data directory.</summary>
    internal DesktopPlatform Open()
    {
        var platform = new DesktopPlatform(new(folder.Path), new(folder["servers.json"]));
        platform.Codes.Show = (address, code) => codes[address] = code;
        opened.Add(platform);
        return platform;
    }

    protected (Result Result, AccountInfo? Info)? LastLogin { get; set; }

    /// <summary>Starts a login, waits for its result and returns the error code.</summary>
    protected int LogIn(Action login)
    {
        LastLogin = null;
        login();
        Assert.Null(LastLogin); // The result must not arrive during the call.
        FramesUntil(() => LastLogin is not null);
        return LastLogin!.Value.Result.Error;
    }

    /// <summary>Starts a request and waits for the result that its callback receives.</summary>
    protected static T Ask<T>(Action<Action<T>> request)
    {
        var answers = new List<T>();
        request(answers.Add);
        Assert.Empty(answers);
        FramesUntil(() => answers.Count > 0);
        return Assert.Single(answers);
    }

    /// <summary>Replaces the player's settings. Null deletes them.</summary>
    protected static void Set(string? settings)
    {
        string path = Path.Combine(Application.persistentDataPath, "settings.json");
        if (settings is null)
            File.Delete(path);
        else
            File.WriteAllText(path, settings);
        Settings.Load();
    }

    protected string UserId => Account.GetLoginRecord().UserID ?? "";

    /// <summary>Returns the code that was sent to an address.</summary>
    protected string CodeFor(string address) => codes[address];

    public override void Dispose()
    {
        Set(null);
        // Profiles are saved in the background, in the directory that is deleted next.
        opened.ForEach(platform => platform.Profile.Save());
        base.Dispose();
        folder.Dispose();
    }
}
