using System.Net.Http.Headers;
using Ambrix;
using Engine;
using Logging;
using QSDK;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Sets up the log of the game and its scripts. Every run writes a new file in the data directory, and a second one with the
/// messages of the engine. Errors of the game are also reported, see <see cref="QSDK.Report"/>; repeated errors are reported
/// together with their number.
/// </summary>
[ScriptApi]
public static class LogManager
{
    const int QueueSize = 102400;
    const string EngineLoggerName = "engine";
    const int LogFunctionSlot = 430;
    internal const string Pattern = "[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v";

    static readonly TimeSpan uploadTimeout = TimeSpan.FromSeconds(3);
    static readonly ErrorSink errorSink = new(ReportErrors);
    static string logFilePath = "";
    static string engineLogFilePath = "";

    static HttpClient Client => field ??= CreateClient();

    /// <summary>Returns the path of this run's log file, or an empty string before the log is started.</summary>
    public static string GetLoggerFile() => HotFix.Replaces(423, out string result) ? result : logFilePath;

    /// <summary>Returns whether a file has the name of one of this run's log files.</summary>
    internal static bool IsOpenLogFile(string path) =>
        Path.GetFileName(path) is var name
        && (name == Path.GetFileName(logFilePath) || name == Path.GetFileName(engineLogFilePath));

    public static void Start()
    {
        if (HotFix.Replaces(428) || LogRegistry.Find("dev") is not null)
            return;
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        logFilePath = GetLoggerFilePath();
        XLog.InitThreadPool(QueueSize, 1);
        XLog.CreateAsync("dev", logFilePath, null, XLog.AsyncOverflowPolicy.OverrunOldest);
        Logger logger = LogRegistry.Find("dev")!;
        logger.Sinks = [.. logger.Sinks, errorSink, new HotFixSink(LogFunctionSlot, LogFunction)];
        XLog.SetDefaultLogger("dev");
        XLog.SetPattern(Pattern);
        XLog.FlushOn(XLog.Level.Info);
        engineLogFilePath = XLog.GetDefaultLoggerFilePath($"{VoskConfig.PROJECT_CODE}_{EngineLoggerName}");
        XLog.CreateAsync(EngineLoggerName, engineLogFilePath, null, XLog.AsyncOverflowPolicy.OverrunOldest);
        XLog.SetPattern(EngineLoggerName, "[%Y-%m-%d %H:%M:%S.%e] %v");
        Debug.Written -= WriteEngineRecord;
        Debug.Written += WriteEngineRecord;
        AppDomain.CurrentDomain.UnhandledException += (_, args) =>
        {
            XLog.Critical($"The client ends because of an unhandled exception: {args.ExceptionObject}");
            ReportPendingErrors();
        };
    }

    /// <summary>
    /// Copies the engine's messages to a file, because they are not visible if the client was started without a terminal.
    /// </summary>
    static void WriteEngineRecord(Engine.LogRecord record)
    {
        XLog.Level level = record.kind switch
        {
            LogKind.Log => XLog.Level.Info,
            LogKind.Warning => XLog.Level.Warn,
            _ => XLog.Level.Err,
        };
        XLog.Log(EngineLoggerName, level, record.ToString(), "", 0, "");
    }

    /// <summary>
    /// Reports the errors that are still waiting for the next frame. Called when the client ends for any reason.
    /// </summary>
    [NoVAzaviz]
    public static void ReportPendingErrors()
    {
        XLog.Flush();
        foreach (var (level, text, count) in errorSink.TakeErrors())
            CrashService.Report(GetErrorType(level), level.ToString(), text, count);
    }

    /// <summary>
    /// Reports a text as an error, or as an exception if the level is critical. Does nothing before the services have started.
    /// </summary>
    public static void QsdkSendTrace(string stackTrace, XLog.Level level) => QsdkSendTrace(stackTrace, level, 1);

    static void QsdkSendTrace(string stackTrace, XLog.Level level, int count)
    {
        if (HotFix.Replaces(424, stackTrace, level) || !QSDKWrapper.IsQsdkInit())
            return;
        string? extra = count == 1 ? null : $$"""{"count":{{count}}}""";
        QSDK.Report.Service?.Monitor.ReportException(new(GetErrorType(level), level.ToString(), stackTrace, null, extra));
    }

    /// <summary>Uploads a text to the log server in the settings, if there is one.</summary>
    public static void SendTrace(string stackTrace)
    {
        if (!HotFix.Replaces(425, stackTrace))
            SendToServer("/RuntimeInfo/upload_trace", stackTrace);
    }

    /// <inheritdoc cref="SendTrace"/>
    public static void SendKeyword(string stackTrace)
    {
        if (!HotFix.Replaces(426, stackTrace))
            SendToServer("/RuntimeInfo/upload_keyword", stackTrace);
    }

    /// <summary>
    /// Sends a text with a POST request and waits up to three seconds for the response. Throws an exception if the request fails.
    /// </summary>
    public static void upload_string(string url, string stackTrace)
    {
        if (HotFix.Replaces(427, url, stackTrace))
            return;
        using var request = new HttpRequestMessage(HttpMethod.Post, url)
        {
            Content = new StringContent(stackTrace, new MediaTypeHeaderValue("application/x-www-form-urlencoded")),
        };
        // The request runs on another thread, because this one may be the main thread, which waits here. The body of the
        // response is not read: it can have any size.
        using HttpResponseMessage response = Task.Run(() => Client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead))
            .GetAwaiter()
            .GetResult();
        response.EnsureSuccessStatusCode();
    }

    static HttpClient CreateClient()
    {
        HttpClient client = HttpClientFactory.Create(new());
        client.Timeout = uploadTimeout;
        return client;
    }

    static void SendToServer(string path, string text)
    {
        if (Settings.Get("log.server", "") is { Length: > 0 } server)
            upload_string(server.TrimEnd('/') + path, text);
    }

    static string GetLoggerFilePath()
    {
        if (HotFix.Replaces(429, out string result))
            return result;
        XLog.Folder = Application.persistentDataPath;
        return XLog.GetDefaultLoggerFilePath(VoskConfig.PROJECT_CODE);
    }

    /// <summary>
    /// Reports the errors since the last frame. If the services have not started yet, the errors are reported later.
    /// </summary>
    static void ReportErrors()
    {
        if (!QSDKWrapper.IsQsdkInit())
        {
            MainThread.Post(ReportErrors);
            return;
        }
        // Errors that occur during the report are only logged.
        LogCallbacks.Invoke(
            errorSink.TakeErrors(),
            static newErrors =>
            {
                foreach (var (level, text, count) in newErrors)
                    if (!HotFix.IsReplaced(LogFunctionSlot))
                        QsdkSendTrace(text, level, count);
            }
        );
    }

    /// <summary>
    /// Receives every log record while a script replaces this method. The script is then also responsible for reporting errors.
    /// </summary>
    static void LogFunction(XLog.Level level, string msg) => HotFix.Replaces(LogFunctionSlot, level, msg);

    static string GetErrorType(XLog.Level level) => level == XLog.Level.Critical ? "Exception" : "Error";
}
