using Engine;
using QSDK;
using Sdk.Desktop;
using Tests;
using UNBridgeLib;

namespace SdkTests.Desktop;

/// <summary>The base class for tests that use the platform side of a desktop. Each test starts with a new device.</summary>
public abstract class PlatformTest : SdkTest
{
    readonly TempDirectory directory = new();
    readonly Dictionary<string, string> codes = [];
    readonly List<DesktopPlatform> platforms = [];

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
    protected string ProfilePath => directory["profile.json"];

    /// <summary>Simulates a restart of the client.</summary>
    protected void Restart()
    {
        Platform?.Profile.Save();
        DesktopUtils.Platform = Platform = OpenPlatform();
        Account = new();
        Account.LoginEvent += (result, info) => LastLogin = (result, info);
    }

    /// <summary>Creates the platform side of a client that has just started, with the same data directory.</summary>
    internal DesktopPlatform OpenPlatform()
    {
        var platform = new DesktopPlatform(new(directory.Path), new(directory["servers.json"]));
        platform.Codes.Show = (address, code) => codes[address] = code;
        platforms.Add(platform);
        return platform;
    }

    protected (Result Result, AccountInfo? Info)? LastLogin { get; set; }

    /// <summary>Starts a login, waits for its result and returns the error code.</summary>
    protected int LogIn(Action login)
    {
        LastLogin = null;
        login();
        Assert.Null(LastLogin); // The result must not arrive during the call.
        RunFramesUntil(() => LastLogin is not null);
        return LastLogin!.Value.Result.Error;
    }

    /// <summary>Starts a request and waits for the result that its callback receives.</summary>
    protected static T WaitForResult<T>(Action<Action<T>> request)
    {
        var results = new List<T>();
        request(results.Add);
        Assert.Empty(results);
        RunFramesUntil(() => results.Count > 0);
        return Assert.Single(results);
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
    protected string GetSentCode(string address) => codes[address];

    public override void Dispose()
    {
        Set(null);
        // Profiles are saved in the background, in the directory that is deleted next.
        platforms.ForEach(platform => platform.Profile.Save());
        base.Dispose();
        directory.Dispose();
    }
}
