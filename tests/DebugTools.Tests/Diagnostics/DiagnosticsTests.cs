using System.Text.Json.Nodes;
using Engine;
using EngineTests;
using VoskEngine;

namespace DebugToolsTests.Diagnostics;

public sealed class DiagnosticsTests : EngineTest
{
    [Theory]
    [InlineData(1000, "1000")]
    [InlineData(1001, "1k")]
    [InlineData(1000000, "1000k")]
    [InlineData(2500000, "2m")]
    public void LargeNumbersAreAbbreviated(long count, string expected) => Assert.Equal(expected, PerfStat.Abbreviate(count));

    [Fact]
    public void StatisticsAreUpdatedOnlyWhileEnabled()
    {
        var statistics = PerfStat.GetInstance();
        for (int i = 0; i < 5; i++)
            Frame.Run(0.1);
        Assert.StartsWith("FPS 10.00 | ", statistics.statsText);
        Assert.Contains("\nSystem Memory: ", statistics.statsText);
        Assert.Equal(0.05f, statistics.GetDeltaAvg(), 4); // missing frames count as 0
        Assert.True(PerfStat.GetRecorderFrameAverage(statistics.mainThreadTimeRecorder!) > 0);
        statistics.enabled = false;
        string lastText = statistics.statsText;
        Frame.Run(1.0);
        Assert.Equal(lastText, statistics.statsText);
        Assert.Null(SceneObject.Find("Screen Text"));
    }

    [Fact]
    public void RecordingContainsEveryFrame()
    {
        Assert.True(AutoPerf.ToggleAutoProfile());
        for (int i = 0; i < 20; i++)
            Frame.Run(0.0);
        AutoPerf recorder = SceneObject.FindComponent<AutoPerf>()!;
        Assert.Throws<UnauthorizedAccessException>(() => recorder.StartProfile("/tmp/village"));
        recorder.RedirectProfileFile();
        Frame.Run(0.0);
        Assert.False(AutoPerf.ToggleAutoProfile());
        Engine.Object.DestroyImmediate(recorder);

        string[] files = Directory.GetFiles(Application.persistentDataPath, "*_*.json").Order(StringComparer.Ordinal).ToArray();
        Assert.Equal(["0.json", "1.json"], files.Select(file => file.Split('_')[^1]));
        RunFramesUntil(() => files.All(file => File.ReadAllText(file).EndsWith("]\n")));
        JsonArray events = JsonNode.Parse(File.ReadAllText(files[0]))!.AsArray();
        Assert.Equal(20, events.Count(e => $"{e!["name"]}" == "Frame"));
        // The rendering step is inside its frame.
        var (frameStart, frameEnd) = GetFirstSpan("Frame");
        var (renderingStart, renderingEnd) = GetFirstSpan("Rendering");
        Assert.InRange(renderingStart, frameStart, renderingEnd);
        Assert.InRange(renderingEnd, renderingStart, frameEnd);

        (long Begin, long End) GetFirstSpan(string name)
        {
            JsonNode span = events.First(e => $"{e!["name"]}" == name)!;
            Assert.Equal("X", $"{span["ph"]}");
            long frameStart = span["ts"]!.GetValue<long>();
            return (frameStart, frameStart + span["dur"]!.GetValue<long>());
        }
    }
}
