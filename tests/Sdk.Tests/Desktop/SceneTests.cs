/*
 * Tests what the monitor leaves in the Reports directory of the persistent data path: one report
 * entry per finished scene, and copies of the latest uploaded files. The scene test reads the
 * report back as JSON lines, while the upload test waits for each callback before it looks at the
 * files.
 */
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
    public void SceneReportContainsFramesAndInformation()
    {
        var monitor = new OSTRAMonitorService();
        // No scene is running yet, so this information must not appear in the next one.
        monitor.AddSceneInfo("dropped", 1);
        monitor.AddGlobalInfo("run", "test");
        monitor.OnSceneStart("Hills");
        for (int i = 0; i < 3; i++)
            Frame.Run(0.0);
        monitor.AddSceneInfo("players", 5);
        monitor.OnSceneStart("Village"); // ends the scene "Hills"
        // Neither of these two calls may leave an entry for "Village", as the expected names below
        // show.
        monitor.OnSceneEnd(false);
        monitor.OnSceneEnd(true);
        monitor.OnSceneStart("Lake");
        // Quitting has to end the running scene "Lake", which is never ended explicitly.
        SceneObject.FindComponent<QMSDK.OSTRAMonitor>()!.OnApplicationQuit();

        string path = Path.Combine(Application.persistentDataPath, "Reports", "report.jsonl");
        JsonNode[] scenes =
        [
            .. SharedFile
                .ReadLines(path)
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
    public void OnlyLatestUploadedFilesAreKept()
    {
        using var directory = new TempDirectory();
        string file = "";
        // The loop includes MaxFiles itself, so it uploads one file more than may be kept.
        for (int i = 0; i <= LatestFiles.MaxFiles; i++)
        {
            file = directory.WriteFile($"shot{i}.png", "screenshot"u8);
            Assert.True(
                WaitForResult<bool>(complete =>
                    Report.Service!.Monitor.UploadFile(new(file), [], result => complete(result.IsSuccess))
                )
            );
        }
        string latestFiles = Path.Combine(Application.persistentDataPath, "Reports/Latest");
        Assert.Equal("screenshot", File.ReadAllText(Path.Combine(latestFiles, Path.GetFileName(file))));
        // Each image has a JSON file beside it, and both must be removed together for the counts
        // to match.
        Assert.Equal(LatestFiles.MaxFiles, Directory.GetFiles(latestFiles, "*.png").Length);
        Assert.Equal(LatestFiles.MaxFiles, Directory.GetFiles(latestFiles, "*.json").Length);

        // Another file with the same name is stored under a new name, which its next version reuses.
        foreach (string content in new[] { "other", "newer" })
        {
            // Both passes write the same path, so the second upload is a newer version of the same
            // file. It must replace the copy ending in " 2.png" and leave the first "screenshot"
            // untouched.
            string other = directory.WriteFile($"elsewhere/{Path.GetFileName(file)}", Encoding.UTF8.GetBytes(content));
            WaitForResult<bool>(complete =>
                Report.Service!.Monitor.UploadFile(new(other, "shot", "Lake"), [], result => complete(result.IsSuccess))
            );
        }
        string name = Path.GetFileNameWithoutExtension(file);
        Assert.Equal("screenshot", File.ReadAllText(Path.Combine(latestFiles, name + ".png")));
        Assert.Equal("newer", File.ReadAllText(Path.Combine(latestFiles, name + " 2.png")));
        Assert.Contains("Lake", File.ReadAllText(Path.Combine(latestFiles, name + " 2.png.about.json")));
    }
}
