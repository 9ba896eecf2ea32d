using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using Sdk.Desktop;

namespace QMSDK;

/// <summary>
/// The performance monitor. Where phones have a library of the publisher, this one counts the frames of each scene, and writes them into
/// the report when the scene ends. What is given by its key alone it measures itself.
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

    /// <summary>Takes a time that has just passed, in ticks of the stopwatch, out of what is measured.</summary>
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

    /// <summary>How much the device can show, from 0 for the least. It is a setting; where the processor draws, it is 0.</summary>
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

    /// <summary>What the system says of the first processor.</summary>
    static string? ProcessorText(string name)
    {
        const string Source = "/proc/cpuinfo";
        string? line = File.Exists(Source) ? File.ReadLines(Source).FirstOrDefault(line => line.StartsWith(name)) : null;
        return line?[(line.IndexOf(':') + 1)..].Trim();
    }
}
