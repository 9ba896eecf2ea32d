using Engine;
using Tests;

namespace ClientTests;

public class StartTests
{
    [Fact]
    public void RunsWithoutADisplay()
    {
        using var client = new ClientProcess(null, "--offscreen", "--frames", "3");
        var (code, output) = client.WaitForEnd();
        Assert.Equal(0, code);
        // The output ends with the greeting of the packaged boot script.
        Assert.Matches(@"\nHello from Python 3\.\d+\n$", output);
        Assert.DoesNotContain("Error", output);
    }

    [Fact]
    public void CompilesScriptsAgainWhoseCompiledFormIsDamaged()
    {
        using (var first = new ClientProcess(null, "--offscreen", "--frames", "1"))
            Assert.Equal(0, first.WaitForEnd().ExitCode);
        string kept = Path.Combine(Application.persistentDataPath, "Ambrix/compiled/content.stores.pyc");
        byte[] damaged = File.ReadAllBytes(kept);
        damaged.AsSpan(damaged.Length / 2).Fill(0xA7);
        File.WriteAllBytes(kept, damaged);
        using (var second = new ClientProcess(null, "--offscreen", "--frames", "1"))
            Assert.Matches(@"\nHello from Python 3\.\d+\n$", second.WaitForEnd().Output);
        Assert.NotEqual(damaged, File.ReadAllBytes(kept));
    }

    [Fact]
    public void ShowsAWindowUntilItIsToEnd()
    {
        const int white = 0xFFFFFF;
        using var display = new VirtualDisplay(1400, 900);
        using var client = new ClientProcess(display.Name);
        Assert.True(
            SpinWait.SpinUntil(() => display[700, 450] != white, ClientProcess.Patience),
            "The client did not show a window."
        );
        Assert.Equal(white, display[5, 5]);
        client.Terminate();
        Assert.Equal(0, client.WaitForEnd().ExitCode);
    }

    [Fact]
    public void ScriptsHearOfTheEndWhenTheDisplayGoes()
    {
        using var folder = new TempFolder();
        string boot = folder["boot.py"],
            began = folder["began"],
            ended = folder["ended"];
        File.WriteAllText(
            boot,
            $"""
            import stores
            from Ambrix import LogicConfig
            from Engine import Camera, SceneObject

            camera = SceneObject("Camera").AddComponent(Camera)

            def tick(*times):
                # Rendering is still in progress when the next frame polls the display.
                for _ in range(50):
                    camera.Render()
                open("{began}", "w").close()

            def end():
                camera.Render()
                open("{ended}", "w").close()

            LogicConfig.set_LogicTick(tick)
            LogicConfig.set_LogicDestroy(end)
            """
        );
        ClientProcess client;
        using (var display = new VirtualDisplay(1400, 900))
        {
            client = new(display.Name, "--boot", boot);
            Assert.True(SpinWait.SpinUntil(() => File.Exists(began), ClientProcess.Patience), "No frame was started.");
        }
        using (client)
        {
            var (code, output) = client.WaitForEnd();
            Assert.Equal(1, code);
            Assert.Contains("\nThe client ends because it has lost the connection to the X server.\n", output);
        }
        Assert.True(File.Exists(ended));
    }

    [Fact]
    public void AFileThatAScriptNeverClosesIsWhole()
    {
        using var folder = new TempFolder();
        File.WriteAllText(
            folder["boot.py"],
            $"""
            from Ambrix import LogicConfig
            notes = open("{folder["notes"]}", "w")
            LogicConfig.set_LogicTick(lambda *times: notes.write("frame\n"))
            """
        );
        using (var client = new ClientProcess(null, "--offscreen", "--frames", "3", "--boot", folder["boot.py"]))
            Assert.Equal(0, client.WaitForEnd().ExitCode);
        Assert.Equal(["frame", "frame", "frame"], File.ReadAllLines(folder["notes"]));
    }

    /// <summary>The script loads another scene and then queries its own client, whose port can vary.</summary>
    [Fact]
    public void ScriptsCanBeAskedWhateverSceneIsShown()
    {
        using var folder = new TempFolder();
        File.WriteAllText(
            folder["boot.py"],
            """
            import stores
            from os import getpid
            from threading import Thread
            from urllib.request import urlopen
            from Ambrix.AssetBundles import AssetSystem
            from Engine import Application
            from Ambrix import LogicConfig
            from utils.http_extend import add_answer

            def ask():
                try:
                    for port in range(8080, 8180):
                        if urlopen(f"http://127.0.0.1:{port}", b"who", 60).read() == b"%d" % getpid():
                            print("It has answered.")
                            return
                finally:
                    asked.append(True)

            def tick(*times):
                if asked:
                    Application.Quit()

            asked = []
            add_answer("who", lambda rest: str(getpid()))
            scene = AssetSystem.LoadSceneAsync("scenes/ActionViewer.json", False)
            scene.Completed += lambda scene: Thread(target=ask).start()
            LogicConfig.set_LogicTick(tick)
            """
        );
        using var settings = new PlayerSettings("""{ "debug.server": "127.0.0.1" }""");
        using var client = new ClientProcess(null, "--offscreen", "--boot", folder["boot.py"]);
        Assert.Contains("It has answered.", client.WaitForEnd().Output);
    }

    [Fact]
    public void SaysWhyItCannotStart()
    {
        using (var withoutDisplay = new ClientProcess(null))
        {
            var (code, output) = withoutDisplay.WaitForEnd();
            Assert.Equal(1, code);
            Assert.Contains("Cannot open a display", output);
        }

        using (new PlayerSettings("{ \"window.width\": \"wide\" }"))
        using (var withBadSettings = new ClientProcess(null, "--offscreen"))
            Assert.Equal((1, "The setting \"window.width\" cannot be \"wide\".\n"), withBadSettings.WaitForEnd());

        using (new PlayerSettings("{ window"))
        using (var withBrokenSettings = new ClientProcess(null, "--offscreen"))
            Assert.StartsWith($"The settings in {PlayerSettings.File} cannot be read: ", withBrokenSettings.WaitForEnd().Output);
    }
}
