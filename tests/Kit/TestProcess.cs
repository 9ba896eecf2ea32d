using Xunit.v3;

namespace Tests;

/// <summary>
/// Prepares the test process before its first test. The build passes this class to the test runner; programs without tests call
/// <see cref="Prepare"/> themselves.
/// </summary>
public sealed class TestProcess : XunitTestFramework
{
    static bool isPrepared;

    public TestProcess()
    {
        Prepare();
        // Hide the log of the tests: it would bury the report of a failed test.
        Console.SetError(TextWriter.Null);
    }

    public static void Prepare()
    {
        if (isPrepared)
            return;
        isPrepared = true;

        // Use a separate data directory, so that no test reads or changes the player's files.
        string directory = Directory.CreateTempSubdirectory("client-tests-").FullName;
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", directory);
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(directory, recursive: true);

        // Tests and the processes that they start only connect to this computer, which a proxy could not reach.
        Environment.SetEnvironmentVariable("no_proxy", "localhost,127.0.0.1,::1");
    }
}
