using System.Text.Json.Nodes;
using Ambrix;
using Engine;
using EngineTests;
using Logging;
using QSDK;
using Tests;
using VoskEngine;

namespace DebugToolsTests.Log;

public sealed class ErrorReportTests : EngineTest
{
    static readonly string reportFile = Path.Combine(Application.persistentDataPath, "Reports", "report.jsonl");

    [Fact]
    public void EqualErrorsShareOneLineWithCount()
    {
        const int ErrorCount = 300;
        GLog.Level = QSDK.LogLevel.Error;
        LogManager.Start();
        // Messages that are logged before the services start are also reported.
        XLog.Error("the bridge is out");
        GameSDK.Instance.Initialize(null);
        for (int i = 1; i < ErrorCount; i++)
        {
            XLog.Error("the bridge is out");
            if (i % 50 == 0)
                Frame.Run(0.0);
        }
        XLog.Critical("the village is gone");
        XLog.Warn("a bird has flown");

        RunFramesUntil(() => ReadErrors().Length == 2 && ReadErrors()[0]["count"]!.GetValue<int>() == ErrorCount);
        Assert.Equal(("Error", "Err"), ($"{ReadErrors()[0]["what"]!["name"]}", $"{ReadErrors()[0]["what"]!["reason"]}"));
        Assert.Equal(("Exception", "Critical"), ($"{ReadErrors()[1]["what"]!["name"]}", $"{ReadErrors()[1]["what"]!["reason"]}"));
        Assert.Contains("the village is gone", $"{ReadErrors()[1]["what"]!["stack"]}");

        // During shutdown, errors are reported without another frame.
        XLog.Error("a word in the last frame");
        XLog.Flush();
        Frame.End();
        XLog.Error("the last word");
        LogManager.ReportPendingErrors();
        Assert.Contains("a word in the last frame", $"{ReadErrors()[2]["what"]!["stack"]}");
        Assert.Contains("the last word", $"{ReadErrors()[3]["what"]!["stack"]}");
        XLog.Shutdown();
    }

    [Fact]
    public void ErrorWhileReportingIsNotReported()
    {
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        int notifications = 0;
        var sink = new ErrorSink(() => notifications++);
        var logger = new Logger("loop", sink);
        logger.Log(XLog.Level.Err, "first", "", 0, "");
        LogCallbacks.Invoke("second", report => logger.Log(XLog.Level.Err, report, "", 0, ""));
        Frame.Run(0.0);
        Assert.Equal(1, notifications);
        Assert.Contains("first", Assert.Single(sink.TakeErrors()).Line);
    }

    [Fact]
    public void OldErrorsDoNotDisplaceNewError()
    {
        var sink = new ErrorSink(() => { });
        var logger = new Logger("storm", sink);
        for (int batch = 0; batch < 2; batch++)
        {
            sink.TakeErrors();
            for (int i = 0; i < 50; i++)
                logger.Log(XLog.Level.Err, $"old {i}", "", 0, "");
        }
        logger.Log(XLog.Level.Err, "new", "", 0, "");
        Assert.Contains(sink.TakeErrors(), error => error.Line.EndsWith("new"));
    }

    /// <summary>A critical error must be reported even after many other errors, because it may be the cause of a crash.</summary>
    [Fact]
    public void CriticalErrorIsReportedAfterManyErrors()
    {
        var sink = new ErrorSink(() => { });
        var logger = new Logging.Logger("storm", sink);
        for (int i = 0; i < 70; i++)
            logger.Log(XLog.Level.Err, $"error {i}", "", 0, "");
        logger.Log(XLog.Level.Critical, "the end", "", 0, "");
        var errors = sink.TakeErrors();
        Assert.Contains(errors, error => error.Line.EndsWith("the end"));
        Assert.Equal(71, errors.Sum(error => error.Count));
    }

    static JsonNode[] ReadErrors()
    {
        if (!File.Exists(reportFile))
            return [];
        return
        [
            .. SharedFile.ReadLines(reportFile).Select(line => JsonNode.Parse(line)!).Where(line => $"{line["kind"]}" == "fault"),
        ];
    }
}
