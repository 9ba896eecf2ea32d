using Xunit.v3;

namespace Tests;

/// <summary>
/// Prepares the process before the first test of any project. The build names this class to the runner; programs that are no tests
/// call <see cref="Prepare"/> themselves.
/// </summary>
public sealed class TestProcess : XunitTestFramework
{
    static bool prepared;

    public TestProcess()
    {
        Prepare();
        // The log of all tests would bury what is said of the one that failed.
        Console.SetError(TextWriter.Null);
    }

    public static void Prepare()
    {
        if (prepared)
            return;
        prepared = true;

        // A folder for the client's data of its own, so that no test reads or changes what a player keeps.
        string folder = Directory.CreateTempSubdirectory("client-tests-").FullName;
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", folder);
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);

        // Tests, and the programs that they start, talk to this machine alone: a proxy that it has for the rest of the world would
        // not find the way back.
        Environment.SetEnvironmentVariable("no_proxy", "localhost,127.0.0.1,::1");
    }
}
