using System.Diagnostics;
using Interpreter.CApi;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>
/// Runs all other tests of this project again on each interpreter that the machine has, in a process of its own, since a process
/// can load only one. The names of the cases say which ran; without any interpreter there is no case, which fails.
/// </summary>
public class EveryInterpreterTests
{
    const string Library = "PYTHON_LIBRARY";

    /// <summary>They start together, which takes no longer than the slowest.</summary>
    static readonly Lazy<Dictionary<string, Task<(int, string)>>> runs = new(() =>
        Interpreters.Find().Where(library => !IsInUse(library)).ToDictionary(library => library, RunTests)
    );

    [Theory]
    [MemberData(nameof(Interpreters.All), MemberType = typeof(Interpreters))]
    public async Task AllTestsPassOn(string library)
    {
        if (IsInUse(library))
            return;
        var (exitCode, output) = await runs.Value[library];
        Assert.True(exitCode == 0, $"{library}:\n{output}");
    }

    /// <summary>Whether the tests around this one run on it; in a process started here, they are all that it is for.</summary>
    static bool IsInUse(string library) =>
        Environment.GetEnvironmentVariable(Library) is not null || library == PythonLibrary.FindInstalled().FirstOrDefault();

    static async Task<(int ExitCode, string Output)> RunTests(string library)
    {
        var start = new ProcessStartInfo(Environment.GetEnvironmentVariable("DOTNET_HOST_PATH") ?? "dotnet")
        {
            ArgumentList = { "vstest", typeof(EveryInterpreterTests).Assembly.Location },
            Environment = { [Library] = library },
            RedirectStandardOutput = true,
        };
        using Process tests = Process.Start(start)!;
        string output = await tests.StandardOutput.ReadToEndAsync();
        await tests.WaitForExitAsync();
        return (tests.ExitCode, output);
    }
}
