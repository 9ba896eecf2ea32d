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

/// <summary>Tests of the line: scripts begin with <c>Trellan.get_Service()</c>.</summary>
[ScriptApi]
public static class Trellan
{
    public static ITrellanService? Service => ServiceProvider.Instance.GetService(ServiceType.Trellan, "") as ITrellanService;
}

/// <summary>Has the publisher measure the line to a server while a battle goes on. <see cref="RoleService"/> gives times to the game.</summary>
[ScriptApi]
public sealed class TrellanService : ITrellanService
{
    readonly QMDiagnosisMgr _mgr = ServiceSingleton<QMDiagnosisMgr>.instance;

    public TrellanService() => _mgr.SDK.InitThenStartCommonTest();

    public void StartSceneSpeedTest(string? ip, string? sceneId)
    {
        if (string.IsNullOrEmpty(ip) || string.IsNullOrEmpty(sceneId))
            GLog.LogError("IP or sceneId is null at StartSceneSpeedTest.");
        else
            _mgr.SDK.StartSceneTest(ip, sceneId);
    }

    public void EndSceneSpeedTest() => _mgr.SDK.EndSceneTest();

    public void SetExtraParams(Dictionary<string, object?>? extraParams) => _mgr.SDK.SetExtraParams(extraParams);
}
