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
        // The packaged boot script's greeting, and nothing but the engine's remarks.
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
        Assert.True(SpinWait.SpinUntil(() => display[700, 450] != white, ClientProcess.Patience), "there is no window");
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
            from Ambrix import LogicConfig
            LogicConfig.set_LogicTick(lambda *times: open("{began}", "w").close())
            LogicConfig.set_LogicDestroy(lambda: open("{ended}", "w").close())
            """
        );
        ClientProcess client;
        using (var display = new VirtualDisplay(1400, 900))
        {
            client = new(display.Name, "--boot", boot);
            Assert.True(SpinWait.SpinUntil(() => File.Exists(began), ClientProcess.Patience), "no frame has begun");
        }
        using (client)
            client.WaitForEnd();
        Assert.True(File.Exists(ended));
    }

    [Fact]
    public void SaysWhyItCannotStart()
    {
        using (var withoutDisplay = new ClientProcess(null))
        {
            var (code, output) = withoutDisplay.WaitForEnd();
            Assert.Equal(1, code);
            Assert.Contains("No display can be opened", output);
        }

        using (new PlayerSettings("{ \"window.width\": \"wide\" }"))
        using (var withBadSettings = new ClientProcess(null, "--offscreen"))
            Assert.Equal((1, "The setting \"window.width\" cannot be \"wide\".\n"), withBadSettings.WaitForEnd());

        using (new PlayerSettings("{ window"))
        using (var withBrokenSettings = new ClientProcess(null, "--offscreen"))
            Assert.StartsWith($"The settings in {PlayerSettings.File} cannot be read: ", withBrokenSettings.WaitForEnd().Output);
    }
}
