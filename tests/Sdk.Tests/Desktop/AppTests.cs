using Engine;
using QSDK;

namespace SdkTests.Desktop;

public sealed class AppTests : PlatformTest
{
    readonly AppService app;

    public AppTests() => app = new();

    [Fact]
    public void EachInitializationReceivesResult()
    {
        var results = new List<string>();
        GameSDK.Instance.Initialize(result => results.Add($"a{result.Error}"));
        GameSDK.Instance.Initialize(null);
        GameSDK.Instance.Initialize(result => results.Add($"b{result.Error}"));
        Assert.Empty(results);
        RunFramesUntil(() => results.Count == 2);
        Assert.Equal(["a0", "b0"], results);
        Assert.True(QSDKWrapper.IsQsdkInit());
    }

    [Fact]
    public void IdsAndOptionsPersistAfterRestart()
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

        (string?, string?) reportedIds = default;
        app.RegisterDeviceInfoUpdateHandler((device, install) => reportedIds = (device, install));
        Assert.Equal(ids, reportedIds);
        Assert.True(app.ClearDeviceIdAndInstallId());
        Assert.Equal(
            (app.DeviceID, app.InstalledID),
            WaitForResult<(string?, string?)>(complete =>
                app.FetchDeviceInfo(5, (_, device, install) => complete((device, install)))
            )
        );
        Assert.NotEqual(ids.DeviceID, app.DeviceID);
    }

    [Fact]
    public void ManyRequestsCompleteWithinFewFrames()
    {
        var results = new List<int>();
        foreach (int number in Enumerable.Range(0, 100))
            app.FetchDeviceInfo(5, (_, _, _) => results.Add(number));
        Assert.Empty(results);
        for (int frame = 0; frame < 3; frame++)
            Frame.Run();
        Assert.Equal(Enumerable.Range(0, 100), results);
    }

    /// <summary>The game requests permissions by name, but changes them by number.</summary>
    [Fact]
    public void RequestedPermissionIsEnabledAgain()
    {
        app.changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone, false);
        app.changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyCamera, false);
        WaitForResult<bool>(complete =>
            app.RequestPermission(["permission.RECORD_AUDIO", "?"], (_, info) => complete(info.IsAllGranted))
        );
        var states = app.RequestAllPermissionsStates();
        Assert.Equal([QSDKPermissionTypeKey.QSDKPermissionTypeKeyCamera], states.Keys.Where(key => !states[key]));
    }

    [Fact]
    public void EachPermissionRequestReceivesItsResult()
    {
        var results = new List<string>();
        foreach (string name in new[] { "camera", "storage" })
            app.RequestPermission(
                [null!, name],
                (_, info) => results.Add($"{name} {info.GrantResults[name]} {info.IsAllGranted}")
            );
        RunFramesUntil(() => results.Count == 2);
        Assert.Equal(["camera AlwaysAllow True", "storage AlwaysAllow True"], results);
    }

    [Fact]
    public void StartLinkIsReported()
    {
        Platform.StartLink = "vosk://village/5";
        var links = new List<string?>();
        app.Initialize();
        app.DeeplinkURLEvent += links.Add; // Listeners that are added after the initialization are notified, too.
        RunFramesUntil(() => links.Count > 0);
        Assert.Equal(["vosk://village/5"], links);
    }
}
