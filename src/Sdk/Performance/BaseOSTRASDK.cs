/*
 * Forwards scene and device information from the game to OSTRAMonitor. Creating the instance logs
 * the device values and then attaches a monitor component to a scene object of its own. Scene
 * calls go through that component while it exists; global values and the graphics level use static
 * methods and do not depend on it.
 */
using Engine;

namespace QMSDK;

/// <summary>Passes information about the game's scenes to the performance monitor.</summary>
public sealed class BaseOSTRASDK
{
    readonly OSTRAMonitor monitor;

    public BaseOSTRASDK()
    {
        // Works before the monitor is created because the global values are stored through static
        // methods.
        OSTRAGlobalInfo.Init();
        var holder = new SceneObject("OSTRAMonitor");
        Engine.Object.DontDestroyOnLoad(holder);
        monitor = holder.AddComponent<OSTRAMonitor>();
    }

    public int GraphicLevel() => OSTRACXXBridge.RequestGraphicLevel();

    public void LogSceneStart(string sceneName)
    {
        // If the component is gone, the call is dropped without an error, although the reference
        // is still held.
        if (monitor.Exists())
            monitor.LogSceneStart(sceneName);
    }

    public void LogSceneLoaded()
    {
        if (monitor.Exists())
            monitor.LogSceneLoaded();
    }

    public void LogSceneEnd(bool isUpload)
    {
        if (monitor.Exists())
            monitor.LogSceneEnd(isUpload);
    }

    public void LogSceneInfo(string key, string value)
    {
        if (monitor.Exists())
            monitor.LogSceneInfo(key, value);
    }

    public void LogSceneInfo(string key, int value)
    {
        if (monitor.Exists())
            monitor.LogSceneInfo(key, value);
    }

    public void LogGlobalInfo(string key, string value) => OSTRAMonitor.LogGlobalInfo(key, value);

    public void LogGlobalInfo(string key, int value) => OSTRAMonitor.LogGlobalInfo(key, value);
}

/// <summary>Passes information about the device to the performance monitor.</summary>
public static class OSTRAGlobalInfo
{
    public static void Init()
    {
        // No value is passed here, so the bridge measures it by key: "cpu_core", for example,
        // becomes Environment.ProcessorCount.
        foreach (string key in new[] { "memory_ram", "cpu_core", "cpu_frequency", "cpu_model", "memory_rom" })
            OSTRAMonitor.LogGlobalInfo(key);
        OSTRAMonitor.LogGlobalInfo("gpu_model", DeviceInfo.graphicsDeviceName);
        OSTRAMonitor.LogGlobalInfo("gpu_vendor", DeviceInfo.graphicsDeviceVendor);
        OSTRAMonitor.LogGlobalInfo("gl_version", DeviceInfo.graphicsDeviceVersion);
    }
}

/// <summary>Provides the shared <see cref="BaseOSTRASDK"/> instance.</summary>
public sealed class OSTRASDKMgr : ServiceSingleton<OSTRASDKMgr>
{
    OSTRASDKMgr() { }

    public BaseOSTRASDK SDK { get; } = new();
}
