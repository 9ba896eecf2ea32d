using System.Text.Json.Nodes;
using Sdk.Desktop;
using Tests;

namespace SdkTests.Desktop;

public sealed class ReportFileTests : IDisposable
{
    readonly TempFolder folder = new();

    string Path => folder["report.jsonl"];

    [Fact]
    public void WhatComesAgainIsCounted()
    {
        File.WriteAllText(Path, """{"count":         1,"kind":"fault","what":{"na"""); // the client was killed here
        var report = new ReportFile(folder.Path);
        report.Add("fault", new() { ["name"] = "é" });
        report.Add("fault", new() { ["name"] = "b" }, 3);
        report.Add("fault", new() { ["name"] = "é" }, 10000);
        string[] lines = WrittenFile.Lines(Path);
        Assert.Equal(
            ["10001 é", "3 b"],
            lines[1..].Select(line => $"{JsonNode.Parse(line)!["count"]} {JsonNode.Parse(line)!["what"]!["name"]}")
        );

        // A second client uses a separate file.
        new ReportFile(folder.Path).Add("fault", new() { ["name"] = "b" });
        Assert.Equal(lines, WrittenFile.Lines(Path));
        Assert.Single(WrittenFile.Lines(folder["report-2.jsonl"]));
    }

    [Fact]
    public void TheReportDoesNotGrowForEver()
    {
        var report = new ReportFile(folder.Path, longest: 10000);
        for (int i = 0; i < 500; i++)
            report.Add("log", new() { ["text"] = new string('x', i == 250 ? 1 << 20 : 40), ["number"] = i });
        FileInfo[] files = new DirectoryInfo(folder.Path).GetFiles("*.jsonl");
        Assert.Equal(["report.former.jsonl", "report.jsonl"], files.Select(file => file.Name).Order());
        Assert.All(files, file => Assert.InRange(file.Length, 1, 10000));
        Assert.EndsWith("""{"text":"xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx","number":499}}""", WrittenFile.Lines(Path)[^1]);
    }

    [Fact]
    public void GoesOnWhenThereIsRoomAgain()
    {
        var report = new ReportFile(folder.Path, longest: 1000);
        string former = folder["report.former.jsonl"];
        Directory.CreateDirectory(former); // prevents the renaming of the full report
        for (int i = 0; i < 20; i++)
            report.Add("log", new() { ["number"] = i });
        Assert.DoesNotContain("\"number\":19}", WrittenFile.Lines(Path)[^1]);
        Directory.Delete(former);
        Assert.True(report.Add("log", new() { ["number"] = 20 }));
        Assert.EndsWith("""{"number":20}}""", Assert.Single(WrittenFile.Lines(Path)));
    }

    public void Dispose() => folder.Dispose();
}
