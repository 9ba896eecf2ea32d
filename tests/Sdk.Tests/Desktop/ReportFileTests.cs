/*
 * Tests the report file that collects entries as JSON lines: equal entries are merged into a
 * count, a second writer gets its own file, and the size stays limited by renaming a full report.
 * Each test works in its own temporary directory, which Dispose deletes.
 */
using System.Text.Json.Nodes;
using Sdk.Desktop;
using Tests;

namespace SdkTests.Desktop;

public sealed class ReportFileTests : IDisposable
{
    readonly TempDirectory directory = new();

    string ReportPath => directory["report.jsonl"];

    [Fact]
    public void RepeatedEntriesAreCounted()
    {
        File.WriteAllText(ReportPath, """{"count":         1,"kind":"fault","what":{"na"""); // the client was killed here
        var report = new ReportFile(directory.Path);
        report.Add("fault", new() { ["name"] = "é" });
        report.Add("fault", new() { ["name"] = "b" }, 3);
        report.Add("fault", new() { ["name"] = "é" }, 10000);
        string[] lines = SharedFile.ReadLines(ReportPath);
        // Skips the incomplete first line, which must not swallow the entries after it. Both "é"
        // entries share a line with 1 + 10000 = 10001, although "b" came between them.
        Assert.Equal(
            ["10001 é", "3 b"],
            lines[1..].Select(line => $"{JsonNode.Parse(line)!["count"]} {JsonNode.Parse(line)!["what"]!["name"]}")
        );

        // A second client uses a separate file.
        new ReportFile(directory.Path).Add("fault", new() { ["name"] = "b" });
        Assert.Equal(lines, SharedFile.ReadLines(ReportPath));
        Assert.Single(SharedFile.ReadLines(directory["report-2.jsonl"]));
    }

    [Fact]
    public void ReportSizeIsLimited()
    {
        var report = new ReportFile(directory.Path, maxSize: 10000);
        // Entry 250 has 1 MiB of text, far above the limit of 10000, yet neither file may exceed
        // it and later entries must still arrive.
        for (int i = 0; i < 500; i++)
            report.Add("log", new() { ["text"] = new string('x', i == 250 ? 1 << 20 : 40), ["number"] = i });
        FileInfo[] files = new DirectoryInfo(directory.Path).GetFiles("*.jsonl");
        Assert.Equal(["report.former.jsonl", "report.jsonl"], files.Select(file => file.Name).Order());
        Assert.All(files, file => Assert.InRange(file.Length, 1, 10000));
        Assert.EndsWith(
            """{"text":"xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx","number":499}}""",
            SharedFile.ReadLines(ReportPath)[^1]
        );
    }

    [Fact]
    public void ReportingContinuesWhenFileCanBeRenamed()
    {
        var report = new ReportFile(directory.Path, maxSize: 1000);
        string oldReport = directory["report.former.jsonl"];
        Directory.CreateDirectory(oldReport); // prevents the renaming of the full report
        for (int i = 0; i < 20; i++)
            report.Add("log", new() { ["number"] = i });
        // Entry 19 is missing because the full report could not be renamed. Once the directory is
        // gone, the next entry starts a new file, hence the single line.
        Assert.DoesNotContain("\"number\":19}", SharedFile.ReadLines(ReportPath)[^1]);
        Directory.Delete(oldReport);
        Assert.True(report.Add("log", new() { ["number"] = 20 }));
        Assert.EndsWith("""{"number":20}}""", Assert.Single(SharedFile.ReadLines(ReportPath)));
    }

    public void Dispose() => directory.Dispose();
}
