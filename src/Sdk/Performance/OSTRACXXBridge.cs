using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using Sdk.Desktop;

namespace QMSDK;

/// <summary>
/// The performance monitor. On phones, it is a native library of the publisher. On a desktop, this class counts the frames of
/// each scene and writes the results to the report when the scene ends, unless the caller discards them. If information is
/// logged with a key but without a value, this class measures the value.
/// </summary>
public static class OSTRACXXBridge
{
    static readonly JsonObject globalInfo = [];
    static readonly JsonObject sceneInfo = [];
    static long startTime;
    static long loadTime;
    static long lastFrameTime;
    static long maxFrameDuration;
    static int frameCount;

    public static void LogSceneStart(string type, string name)
    {
        sceneInfo.Clear();
        (startTime, loadTime, lastFrameTime, maxFrameDuration, frameCount) = (Stopwatch.GetTimestamp(), 0, 0, 0, 0);
    }

    public static void LogSceneLoaded(string type, string name) => loadTime = Stopwatch.GetTimestamp();

    public static void LogSceneEnd(string type, string name, bool isUpload)
    {
        if (!isUpload)
            return;
        double seconds = Stopwatch.GetElapsedTime(startTime).TotalSeconds;
        var metrics = new JsonObject
        {
            ["type"] = type,
            ["name"] = name,
            ["seconds"] = Math.Round(seconds, 3),
            ["frames"] = frameCount,
            ["longestFrameMs"] = Math.Round(maxFrameDuration * 1000.0 / Stopwatch.Frequency, 1),
            ["info"] = sceneInfo.DeepClone(),
            ["device"] = globalInfo.DeepClone(),
        };
        if (loadTime != 0)
            metrics["loadSeconds"] = Math.Round(Stopwatch.GetElapsedTime(startTime, loadTime).TotalSeconds, 3);
        ReportFile.Current.Add("scene", metrics);
    }

    public static void LogFrameEnd()
    {
        long now = Stopwatch.GetTimestamp();
        if (frameCount++ > 0)
            maxFrameDuration = Math.Max(maxFrameDuration, now - lastFrameTime);
        lastFrameTime = now;
    }

    /// <summary>
    /// Excludes a period that has just ended from the measurement, for example a pause. The time is in ticks of
    /// <see cref="Stopwatch"/>.
    /// </summary>
    public static void ExcludeTime(long time)
    {
        startTime += time;
        lastFrameTime += time;
        if (loadTime != 0)
            loadTime += time;
    }

    public static void LogGlobalInfo(string type, string key, string value) => globalInfo[key] = value;

    public static void LogGlobalInfo(string type, string key, int value) => globalInfo[key] = value;

    public static void LogGlobalInfo(string type, string key) => globalInfo[key] = Measure(key);

    public static void LogSceneInfo(string type, string sceneName, string key, string value) => sceneInfo[key] = value;

    public static void LogSceneInfo(string type, string sceneName, string key, int value) => sceneInfo[key] = value;

    public static void LogSceneInfo(string type, string sceneName, string key) => sceneInfo[key] = Measure(key);

    /// <summary>
    /// Returns the graphics level from the settings. 0 is the lowest level, and the level for software rendering.
    /// </summary>
    public static int RequestGraphicLevel() =>
        Screen.window is { Driver.IsSoftware: false } ? Settings.Get("device.graphicLevel", 3) : 0;

    static JsonNode? Measure(string key) =>
        key switch
        {
            "memory_ram" => GC.GetGCMemoryInfo().TotalAvailableMemoryBytes,
            "cpu_core" => Environment.ProcessorCount,
            "cpu_model" => GetCpuProperty("model name"),
            "cpu_frequency" => GetCpuProperty("cpu MHz"),
            "memory_rom" => new DriveInfo(Application.persistentDataPath).TotalSize,
            "rom_size_avail" => new DriveInfo(Application.persistentDataPath).AvailableFreeSpace,
            _ => null,
        };

    /// <summary>Returns a property of the first CPU, or null if the system does not provide it.</summary>
    static string? GetCpuProperty(string name)
    {
        const string Source = "/proc/cpuinfo";
        string? line = File.Exists(Source) ? File.ReadLines(Source).FirstOrDefault(line => line.StartsWith(name)) : null;
        return line?[(line.IndexOf(':') + 1)..].Trim();
    }
}
