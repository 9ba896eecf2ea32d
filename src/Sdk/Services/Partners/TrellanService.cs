using Engine;
using QMSDK;

namespace QSDK;

[ScriptApi(WithoutMembers = true)]
public interface ITrellanService : IService
{
    void StartSceneSpeedTest(string? ip, string? sceneId);
    void EndSceneSpeedTest();
    void SetExtraParams(Dictionary<string, object?>? extraParams);
}

/// <summary>Provides access to network tests. Scripts call <c>Trellan.get_Service()</c>.</summary>
[ScriptApi]
public static class Trellan
{
    public static ITrellanService? Service => ServiceProvider.Instance.GetService(ServiceType.Trellan, "") as ITrellanService;
}

/// <summary>
/// Requests the publisher's network tests during a battle. They do not run on a desktop, and the game never receives their
/// results. The game can measure connection times with <see cref="RoleService.PingServerList"/>.
/// </summary>
[ScriptApi]
public sealed class TrellanService : ITrellanService
{
    readonly QMDiagnosisMgr mgr = ServiceSingleton<QMDiagnosisMgr>.instance;

    public TrellanService() => mgr.SDK.InitThenStartCommonTest();

    public void StartSceneSpeedTest(string? ip, string? sceneId)
    {
        if (string.IsNullOrEmpty(ip) || string.IsNullOrEmpty(sceneId))
            GLog.LogError("IP or sceneId is null at StartSceneSpeedTest.");
        else
            mgr.SDK.StartSceneTest(ip, sceneId);
    }

    public void EndSceneSpeedTest() => mgr.SDK.EndSceneTest();

    public void SetExtraParams(Dictionary<string, object?>? extraParams) => mgr.SDK.SetExtraParams(extraParams);
}
