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
    static readonly string reports = Path.Combine(Application.persistentDataPath, "Reports", "report.jsonl");

    [Fact]
    public void EqualErrorsAreOneLineWithTheirNumber()
    {
        const int Most = 300;
        GLog.Level = QSDK.LogLevel.Error;
        LogManager.Start();
        // Messages that are logged before the services start are also reported.
        XLog.Error("the bridge is out");
        GameSDK.Instance.Initialize(null);
        for (int i = 1; i < Most; i++)
        {
            XLog.Error("the bridge is out");
            if (i % 50 == 0)
                Frame.Run(0.0);
        }
        XLog.Critical("the village is gone");
        XLog.Warn("a bird has flown");

        FramesUntil(() => Faults().Length == 2 && Faults()[0]["count"]!.GetValue<int>() == Most);
        Assert.Equal(("Error", "Err"), ($"{Faults()[0]["what"]!["name"]}", $"{Faults()[0]["what"]!["reason"]}"));
        Assert.Equal(("Exception", "Critical"), ($"{Faults()[1]["what"]!["name"]}", $"{Faults()[1]["what"]!["reason"]}"));
        Assert.Contains("the village is gone", $"{Faults()[1]["what"]!["stack"]}");

        // During shutdown, errors are reported without another frame.
        XLog.Error("a word in the last frame");
        XLog.Flush();
        Frame.End();
        XLog.Error("the last word");
        LogManager.ReportRest();
        Assert.Contains("a word in the last frame", $"{Faults()[2]["what"]!["stack"]}");
        Assert.Contains("the last word", $"{Faults()[3]["what"]!["stack"]}");
        XLog.Shutdown();
    }

    [Fact]
    public void AnErrorOfTheReportIsNotReported()
    {
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        int taken = 0;
        var sink = new ErrorSink(() => taken++);
        var logger = new Logger("loop", sink);
        logger.Log(XLog.Level.Err, "first", "", 0, "");
        LogCallbacks.Tell("second", report => logger.Log(XLog.Level.Err, report, "", 0, ""));
        Frame.Run(0.0);
        Assert.Equal(1, taken);
        Assert.Contains("first", Assert.Single(sink.Take()).Line);
    }

    [Fact]
    public void OldErrorsDoNotKeepANewOneOut()
    {
        var sink = new ErrorSink(() => { });
        var logger = new Logger("storm", sink);
        for (int round = 0; round < 2; round++)
        {
            sink.Take();
            for (int i = 0; i < 50; i++)
                logger.Log(XLog.Level.Err, $"old {i}", "", 0, "");
        }
        logger.Log(XLog.Level.Err, "new", "", 0, "");
        Assert.Contains(sink.Take(), error => error.Line.EndsWith("new"));
    }

    /// <summary>A critical error may be the cause of a crash.</summary>
    [Fact]
    public void NoNumberOfErrorsKeepsACrashOut()
    {
        var sink = new ErrorSink(() => { });
        var logger = new Logging.Logger("storm", sink);
        for (int i = 0; i < 70; i++)
            logger.Log(XLog.Level.Err, $"error {i}", "", 0, "");
        logger.Log(XLog.Level.Critical, "the end", "", 0, "");
        var taken = sink.Take();
        Assert.Contains(taken, error => error.Line.EndsWith("the end"));
        Assert.Equal(71, taken.Sum(error => error.Count));
    }

    static JsonNode[] Faults()
    {
        if (!File.Exists(reports))
            return [];
        return [.. WrittenFile.Lines(reports).Select(line => JsonNode.Parse(line)!).Where(line => $"{line["kind"]}" == "fault")];
    }
}
