using System.Text.Json.Nodes;
using Engine;
using QSDK;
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
        monitor.OnSceneStart("Village"); // ends the hills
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
    public void AFileIsKeptForTheKeepers()
    {
        using var folder = new TempFolder();
        string file = folder.File("shot.png", "screenshot"u8);
        Result result = Ask<Result>(answer => Report.Service!.Monitor.UploadFile(new(file), [], result => answer(result)));
        Assert.True(result.IsSuccess);
        Assert.Equal(
            "screenshot",
            File.ReadAllText(Path.Combine(Application.persistentDataPath, "Reports/Uploads", Path.GetFileName(file)))
        );
    }
}
