using Engine;
using QSDK;
using Sdk.Desktop;
using Tests;
using UNBridgeLib;

namespace SdkTests.Desktop;

/// <summary>Base of tests in which the game talks to the platform side of a desktop. Each begins on a device that nobody has used.</summary>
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

    /// <summary>As if the client had been started anew.</summary>
    protected void Restart()
    {
        Platform?.Profile.Save();
        DesktopUtils.Platform = Platform = Open();
        Account = new();
        Account.LoginEvent += (result, info) => LastLogin = (result, info);
    }

    /// <summary>The platform side of a client that has just started, with the same data folder.</summary>
    internal DesktopPlatform Open()
    {
        var platform = new DesktopPlatform(new(folder.Path), new(folder["servers.json"]));
        platform.Codes.Show = (address, code) => codes[address] = code;
        opened.Add(platform);
        return platform;
    }

    protected (Result Result, AccountInfo? Info)? LastLogin { get; set; }

    /// <summary>Waits for the answer of a login and returns its code.</summary>
    protected int LogIn(Action login)
    {
        LastLogin = null;
        login();
        Assert.Null(LastLogin); // never inside the call
        FramesUntil(() => LastLogin is not null);
        return LastLogin!.Value.Result.Error;
    }

    /// <summary>Waits for an answer that comes to a callback.</summary>
    protected static T Ask<T>(Action<Action<T>> request)
    {
        var answers = new List<T>();
        request(answers.Add);
        Assert.Empty(answers);
        FramesUntil(() => answers.Count > 0);
        return Assert.Single(answers);
    }

    /// <summary>As if the player had these settings. None ends that.</summary>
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

    /// <summary>The code that an address was sent.</summary>
    protected string CodeFor(string address) => codes[address];

    public override void Dispose()
    {
        Set(null);
        // They store beside the game, in the folder that goes now.
        opened.ForEach(platform => platform.Profile.Save());
        base.Dispose();
        folder.Dispose();
    }
}
