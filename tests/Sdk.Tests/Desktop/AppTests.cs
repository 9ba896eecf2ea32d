using Engine;
using QSDK;

namespace SdkTests.Desktop;

public sealed class AppTests : PlatformTest
{
    readonly AppService app;

    public AppTests() => app = new();

    [Fact]
    public void EachStartOfTheServicesIsAnswered()
    {
        var answers = new List<string>();
        GameSDK.Instance.Initialize(result => answers.Add($"a{result.Error}"));
        GameSDK.Instance.Initialize(null);
        GameSDK.Instance.Initialize(result => answers.Add($"b{result.Error}"));
        Assert.Empty(answers);
        FramesUntil(() => answers.Count == 2);
        Assert.Equal(["a0", "b0"], answers);
        Assert.True(QSDKWrapper.IsQsdkInit());
    }

    [Fact]
    public void IdsAndSwitchesOutlastTheRun()
    {
        var ids = (app.DeviceID, app.InstalledID);
        app.EnableDebugMode = app.EnableZQVMode = true;
        app.SetLanguage("zh-Hans");
        app.SetLanguage("zh");
        Assert.Contains("not support language:zh", TakeProblem());
        app.changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation, false);
        Restart();
        Assert.Equal(ids, (app.DeviceID, app.InstalledID));
        Assert.Equal((true, false, true), (app.EnableDebugMode, app.EnableSandboxMode, app.EnableZQVMode));
        Assert.Equal("zh-Hans", Platform.Profile.Data.language);
        var states = app.RequestAllPermissionsStates();
        Assert.Equal([QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation], states.Keys.Where(key => !states[key]));

        (string?, string?) known = default;
        app.RegisterDeviceInfoUpdateHandler((device, install) => known = (device, install));
        Assert.Equal(ids, known);
        Assert.True(app.ClearDeviceIdAndInstallId());
        Assert.Equal(
            (app.DeviceID, app.InstalledID),
            Ask<(string?, string?)>(answer => app.FetchDeviceInfo(5, (_, device, install) => answer((device, install))))
        );
        Assert.NotEqual(ids.DeviceID, app.DeviceID);
    }

    [Fact]
    public void AHundredQuestionsTakeNoHundredFrames()
    {
        var answers = new List<int>();
        foreach (int number in Enumerable.Range(0, 100))
            app.FetchDeviceInfo(5, (_, _, _) => answers.Add(number));
        Assert.Empty(answers);
        for (int frame = 0; frame < 3; frame++)
            Frame.Run();
        Assert.Equal(Enumerable.Range(0, 100), answers);
    }

    /// <summary>The game requests permissions by name, but changes them by number.</summary>
    [Fact]
    public void APermissionThatIsAskedForIsOnAgain()
    {
        app.changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone, false);
        app.changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyCamera, false);
        Ask<bool>(answer => app.RequestPermission(["permission.RECORD_AUDIO", "?"], (_, info) => answer(info.IsAllGranted)));
        var states = app.RequestAllPermissionsStates();
        Assert.Equal([QSDKPermissionTypeKey.QSDKPermissionTypeKeyCamera], states.Keys.Where(key => !states[key]));
    }

    [Fact]
    public void EachWishForPermissionsGetsItsOwnAnswer()
    {
        var answers = new List<string>();
        foreach (string name in new[] { "camera", "storage" })
            app.RequestPermission(
                [null!, name],
                (_, info) => answers.Add($"{name} {info.GrantResults[name]} {info.IsAllGranted}")
            );
        FramesUntil(() => answers.Count == 2);
        Assert.Equal(["camera AlwaysAllow True", "storage AlwaysAllow True"], answers);
    }

    [Fact]
    public void TheLinkThatOpenedTheGameArrives()
    {
        Platform.StartLink = "vosk://village/5";
        var links = new List<string?>();
        app.Initialize();
        app.DeeplinkURLEvent += links.Add; // Listeners that are added after the initialization are notified, too.
        FramesUntil(() => links.Count > 0);
        Assert.Equal(["vosk://village/5"], links);
    }
}
