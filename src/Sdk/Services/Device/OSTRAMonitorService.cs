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

/// <summary>Provides access to the performance monitor. Scripts call <c>OSTRAMonitor.get_Service()</c>.</summary>
[ScriptApi]
public static class OSTRAMonitor
{
    public static IOSTRAMonitorService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.OSTRAMonitor, "") as IOSTRAMonitorService;
}

/// <summary>
/// Measures the performance of scenes. Scripts report when a scene starts, is loaded and ends. The results are written to the
/// report.
/// </summary>
[ScriptApi]
public sealed class OSTRAMonitorService : IOSTRAMonitorService
{
    readonly BaseOSTRASDK sdk = OSTRASDKMgr.instance.SDK;

    public OSTRAMonitorService() => GLog.LogInfo("OSTRAMonitorService Initialize");

    public void OnSceneStart(string sceneName)
    {
        sdk.LogSceneStart(sceneName);
        GLog.LogInfo($"OnSceneStart,sceneName:{sceneName}");
    }

    public void OnSceneLoadFinish()
    {
        sdk.LogSceneLoaded();
        GLog.LogInfo("OnSceneLoadFinish");
    }

    /// <param name="isUpload">Whether to write the results of the scene to the report.</param>
    public void OnSceneEnd(bool isUpload)
    {
        sdk.LogSceneEnd(isUpload);
        GLog.LogInfo("OnSceneEnd");
    }

    /// <summary>Adds information about the current scene to its results.</summary>
    public void AddSceneInfo(string key, string value)
    {
        sdk.LogSceneInfo(key, value);
        GLog.LogInfo($"AddSceneInfo:{{key:{key}, value:{value}}}");
    }

    /// <inheritdoc cref="AddSceneInfo(string, string)"/>
    public void AddSceneInfo(string key, int value)
    {
        sdk.LogSceneInfo(key, value);
        GLog.LogInfo($"AddSceneInfo:{{key:{key}, value:{value}}}");
    }

    /// <summary>Adds information about the device or the run to the results of all scenes.</summary>
    public void AddGlobalInfo(string key, string value)
    {
        sdk.LogGlobalInfo(key, value);
        GLog.LogInfo($"AddGlobalInfo:{{key:{key}, value:{value}}}");
    }

    /// <inheritdoc cref="AddGlobalInfo(string, string)"/>
    public void AddGlobalInfo(string key, int value)
    {
        sdk.LogGlobalInfo(key, value);
        GLog.LogInfo($"AddGlobalInfo:{{key:{key}, value:{value}}}");
    }

    /// <summary>Returns the graphics level of this device. 0 is the lowest level.</summary>
    public int GetGraphicLevel()
    {
        int level = sdk.GraphicLevel();
        GLog.LogInfo($"GetGraphicLevel:{level}");
        return level;
    }
}
