using Ambrix;
using Engine;
using Logging;
using ScriptHost;

namespace VoskEngine;

/// <summary>Sets up the log of the game and its scripts: a new file in the data folder for every run.</summary>
[ScriptApi]
public static class LogManager
{
    const int QueueSize = 102400;
    const string Pattern = "[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v";

    public static void Start()
    {
        if (HotFix.Replaces(428))
            return;
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        XLog.InitThreadPool(QueueSize, 1);
        XLog.CreateAsync("dev", GetLoggerFilePath(), null, XLog.AsyncOverflowPolicy.OverrunOldest);
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern(Pattern);
        XLog.FlushOn(XLog.Level.Info);
        AppDomain.CurrentDomain.UnhandledException += (_, fault) =>
        {
            XLog.Critical($"The client breaks off: {fault.ExceptionObject}");
            XLog.Flush();
        };
    }

    static string GetLoggerFilePath()
    {
        if (HotFix.Replaces(429, out string result))
            return result;
        XLog.Folder = Application.persistentDataPath;
        return XLog.GetDefaultLoggerFilePath("halvorn");
    }
}
