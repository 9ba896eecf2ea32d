using System.Text;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using Sdk.Desktop;
using Tests;

namespace SdkTests.Desktop;

public sealed class SceneTests : PlatformTest
{
    [Fact]
    public void ASceneIsReportedWithItsFrames()
    {
        var monitor = new OSTRAMonitorService();
        monitor.AddSceneInfo("dropped", 1);
        monitor.AddGlobalInfo("run", "test");
        monitor.OnSceneStart("Hills");
        for (int i = 0; i < 3; i++)
            Frame.Run(0.0);
        monitor.AddSceneInfo("players", 5);
        monitor.OnSceneStart("Village"); // ends the scene "Hills"
        monitor.OnSceneEnd(false);
        monitor.OnSceneEnd(true);
        monitor.OnSceneStart("Lake");
        SceneObject.FindComponent<QMSDK.OSTRAMonitor>()!.OnApplicationQuit();

        string path = Path.Combine(Application.persistentDataPath, "Reports", "report.jsonl");
        JsonNode[] scenes =
        [
            .. WrittenFile
                .Lines(path)
                .Select(line => JsonNode.Parse(line)!)
                .Where(line => $"{line["kind"]}" == "scene")
                .Select(line => line["what"]!),
        ];
        Assert.Equal(["Hills", "Lake"], scenes.Select(scene => $"{scene["name"]}"));
        JsonNode hills = scenes[0];
        Assert.Equal(("3", "5", "test"), ($"{hills["frames"]}", $"{hills["info"]!["players"]}", $"{hills["device"]!["run"]}"));
        Assert.Null(hills["info"]!["dropped"]);
    }

    [Fact]
    public void TheLatestFilesAreKeptForTheKeepers()
    {
        using var folder = new TempFolder();
        string file = "";
        for (int i = 0; i <= LatestFiles.Most; i++)
        {
            file = folder.File($"shot{i}.png", "screenshot"u8);
            Assert.True(
                Ask<bool>(answer => Report.Service!.Monitor.UploadFile(new(file), [], result => answer(result.IsSuccess)))
            );
        }
        string kept = Path.Combine(Application.persistentDataPath, "Reports/Latest");
        Assert.Equal("screenshot", File.ReadAllText(Path.Combine(kept, Path.GetFileName(file))));
        Assert.Equal(LatestFiles.Most, Directory.GetFiles(kept, "*.png").Length);
        Assert.Equal(LatestFiles.Most, Directory.GetFiles(kept, "*.json").Length);

        // Another file with the same name is stored under a new name, which its next version reuses.
        foreach (string content in new[] { "other", "newer" })
        {
            string other = folder.File($"elsewhere/{Path.GetFileName(file)}", Encoding.UTF8.GetBytes(content));
            Ask<bool>(answer =>
                Report.Service!.Monitor.UploadFile(new(other, "shot", "Lake"), [], result => answer(result.IsSuccess))
            );
        }
        string name = Path.GetFileNameWithoutExtension(file);
        Assert.Equal("screenshot", File.ReadAllText(Path.Combine(kept, name + ".png")));
        Assert.Equal("newer", File.ReadAllText(Path.Combine(kept, name + " 2.png")));
        Assert.Contains("Lake", File.ReadAllText(Path.Combine(kept, name + " 2.png.about.json")));
    }
}
