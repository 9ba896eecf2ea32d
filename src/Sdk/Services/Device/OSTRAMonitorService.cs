using Engine;
using QMSDK;

namespace QSDK;

[ScriptApi(WithoutMembers = true)]
public interface IOSTRAMonitorService : IService
{
    void OnSceneStart(string sceneName);
    void OnSceneLoadFinish();
    void OnSceneEnd(bool isUpload);
    void AddSceneInfo(string key, string value);
    void AddSceneInfo(string key, int value);
    void AddGlobalInfo(string key, string value);
    void AddGlobalInfo(string key, int value);
    int GetGraphicLevel();
}

/// <summary>How scenes run on this device: scripts begin with <c>OSTRAMonitor.get_Service()</c>.</summary>
[ScriptApi]
public static class OSTRAMonitor
{
    public static IOSTRAMonitorService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.OSTRAMonitor, "") as IOSTRAMonitorService;
}

/// <summary>Scripts say when a scene begins, is loaded and ends; how its frames were is then in the report.</summary>
[ScriptApi]
public sealed class OSTRAMonitorService : IOSTRAMonitorService
{
    readonly BaseOSTRASDK _sdk = OSTRASDKMgr.instance.SDK;

    public OSTRAMonitorService() => GLog.LogInfo("OSTRAMonitorService Initialize");

    public void OnSceneStart(string sceneName)
    {
        _sdk.LogSceneStart(sceneName);
        GLog.LogInfo($"OnSceneStart,sceneName:{sceneName}");
    }

    public void OnSceneLoadFinish()
    {
        _sdk.LogSceneLoaded();
        GLog.LogInfo("OnSceneLoadFinish");
    }

    /// <param name="isUpload">Without it the scene does not get into the report.</param>
    public void OnSceneEnd(bool isUpload)
    {
        _sdk.LogSceneEnd(isUpload);
        GLog.LogInfo("OnSceneEnd");
    }

    /// <summary>Says something about the scene that is open.</summary>
    public void AddSceneInfo(string key, string value)
    {
        _sdk.LogSceneInfo(key, value);
        GLog.LogInfo($"AddSceneInfo:{{key:{key}, value:{value}}}");
    }

    /// <inheritdoc cref="AddSceneInfo(string, string)"/>
    public void AddSceneInfo(string key, int value)
    {
        _sdk.LogSceneInfo(key, value);
        GLog.LogInfo($"AddSceneInfo:{{key:{key}, value:{value}}}");
    }

    /// <summary>Says something about the whole run.</summary>
    public void AddGlobalInfo(string key, string value)
    {
        _sdk.LogGlobalInfo(key, value);
        GLog.LogInfo($"AddGlobalInfo:{{key:{key}, value:{value}}}");
    }

    /// <inheritdoc cref="AddGlobalInfo(string, string)"/>
    public void AddGlobalInfo(string key, int value)
    {
        _sdk.LogGlobalInfo(key, value);
        GLog.LogInfo($"AddGlobalInfo:{{key:{key}, value:{value}}}");
    }

    /// <summary>How much this device can show, from 0 for the least.</summary>
    public int GetGraphicLevel()
    {
        int level = _sdk.GraphicLevel();
        GLog.LogInfo($"GetGraphicLevel:{level}");
        return level;
    }
}
