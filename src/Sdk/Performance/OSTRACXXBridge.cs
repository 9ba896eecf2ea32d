using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using Sdk.Desktop;

namespace QMSDK;

/// <summary>
/// The performance monitor. On phones, it is a native library of the publisher. On a desktop, this class counts the frames of
/// each scene and writes the results to the report when the scene ends. It measures the values that are logged by key only.
/// </summary>
public static class OSTRACXXBridge
{
    static readonly JsonObject global = [];
    static readonly JsonObject scene = [];
    static long begun;
    static long loaded;
    static long lastFrame;
    static long longestFrame;
    static int frames;

    public static void LogSceneStart(string type, string name)
    {
        scene.Clear();
        (begun, loaded, lastFrame, longestFrame, frames) = (Stopwatch.GetTimestamp(), 0, 0, 0, 0);
    }

    public static void LogSceneLoaded(string type, string name) => loaded = Stopwatch.GetTimestamp();

    public static void LogSceneEnd(string type, string name, bool isUpload)
    {
        if (!isUpload)
            return;
        double seconds = Stopwatch.GetElapsedTime(begun).TotalSeconds;
        var figures = new JsonObject
        {
            ["type"] = type,
            ["name"] = name,
            ["seconds"] = Math.Round(seconds, 3),
            ["frames"] = frames,
            ["longestFrameMs"] = Math.Round(longestFrame * 1000.0 / Stopwatch.Frequency, 1),
            ["info"] = scene.DeepClone(),
            ["device"] = global.DeepClone(),
        };
        if (loaded != 0)
            figures["loadSeconds"] = Math.Round(Stopwatch.GetElapsedTime(begun, loaded).TotalSeconds, 3);
        ReportFile.Own.Add("scene", figures);
    }

    public static void LogFrameEnd()
    {
        long now = Stopwatch.GetTimestamp();
        if (frames++ > 0)
            longestFrame = Math.Max(longestFrame, now - lastFrame);
        lastFrame = now;
    }

    /// <summary>
    /// Excludes a period that has just ended from the measurement, for example a pause. The time is in ticks of
    /// <see cref="Stopwatch"/>.
    /// </summary>
    public static void LeaveOut(long time)
    {
        begun += time;
        lastFrame += time;
        if (loaded != 0)
            loaded += time;
    }

    public static void LogGlobalInfo(string type, string key, string value) => global[key] = value;

    public static void LogGlobalInfo(string type, string key, int value) => global[key] = value;

    public static void LogGlobalInfo(string type, string key) => global[key] = Measure(key);

    public static void LogSceneInfo(string type, string sceneName, string key, string value) => scene[key] = value;

    public static void LogSceneInfo(string type, string sceneName, string key, int value) => scene[key] = value;

    public static void LogSceneInfo(string type, string sceneName, string key) => scene[key] = Measure(key);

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
            "cpu_model" => ProcessorText("model name"),
            "cpu_frequency" => ProcessorText("cpu MHz"),
            "memory_rom" => new DriveInfo(Application.persistentDataPath).TotalSize,
            "rom_size_avail" => new DriveInfo(Application.persistentDataPath).AvailableFreeSpace,
            _ => null,
        };

    /// <summary>Returns a property of the first CPU, or null if the system does not provide it.</summary>
    static string? ProcessorText(string name)
    {
        const string Source = "/proc/cpuinfo";
        string? line = File.Exists(Source) ? File.ReadLines(Source).FirstOrDefault(line => line.StartsWith(name)) : null;
        return line?[(line.IndexOf(':') + 1)..].Trim();
    }
}
