using Ambrix;
using Engine;
using Logging;

namespace Client;

/// <summary>Sets up the log of the game and its scripts: a new file in the data folder for every run.</summary>
static class GameLog
{
    const int QueueSize = 102400;
    const string Pattern = "[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v";

    public static void Start()
    {
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        XLog.Folder = Application.persistentDataPath;
        XLog.InitThreadPool(QueueSize, 1);
        XLog.CreateAsync("dev", XLog.GetDefaultLoggerFilePath("halvorn"), null, XLog.AsyncOverflowPolicy.OverrunOldest);
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern(Pattern);
        XLog.FlushOn(XLog.Level.Info);
        AppDomain.CurrentDomain.UnhandledException += (_, fault) =>
        {
            XLog.Critical($"The client breaks off: {fault.ExceptionObject}");
            XLog.Flush();
        };
    }
}
