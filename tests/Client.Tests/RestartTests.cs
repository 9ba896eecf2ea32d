/*
 * Checks that a client which restarts itself can open its stores again, because the previous run
 * has released them.
 */
using Tests;

namespace ClientTests;

public sealed class RestartTests : IDisposable
{
    /// <summary>
    /// The first run leaves a marker file next to the script and restarts. The second run finds it
    /// and quits with 3, so that code proves that the restart happened.
    /// </summary>
    const string Script = """
        import os
        import stores
        from Engine import Application
        from QSDK import Upgrade

        print('started')
        if os.path.exists(__file__ + '.again'):
            Application.Quit(3)
        else:
            open(__file__ + '.again', 'w').close()
            Upgrade.get_Service().RestartApp()
        """;

    readonly TempDirectory directory = new();

    public void Dispose() => directory.Dispose();

    [Fact]
    public void RestartedClientHasExclusiveAccessToStores()
    {
        // The spaces and quotes check that the restart passes the path on unchanged.
        string script = directory["a \"boot\" file.py"];
        File.WriteAllText(script, Script);
        using var client = new ClientProcess(null, "--offscreen", "--boot", script);
        var (exitCode, output) = client.WaitForExit();
        Assert.Equal(3, exitCode);
        Assert.Equal(2, output.Split('\n').Count(line => line == "started"));
        Assert.DoesNotContain("in use by another client", output);
    }
}
