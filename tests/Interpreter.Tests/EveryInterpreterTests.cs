using System.Diagnostics;
using Interpreter.CApi;
using Interpreter.Tests.Runtime;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>
/// Runs the tests of this project on every other interpreter that is installed. Each interpreter needs its own process, as a
/// process can load only one. The test case names show the library. Without an installed interpreter there are no test cases,
/// which counts as a failure.
/// </summary>
public class EveryInterpreterTests
{
    const string Library = "PYTHON_LIBRARY";

    /// <summary>The tests that do not depend on the interpreter and would take most of the time.</summary>
    static readonly Type[] leftOut = [typeof(EveryInterpreterTests), typeof(GeneratorTests), typeof(StandardLibraryTests)];

    /// <summary>All runs start together, so they take only as long as the slowest.</summary>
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
        Assert.True(exitCode == 0 && output.Contains("Failed: 0"), $"{library}:\n{output}");
    }

    /// <summary>Determines whether this process uses the library.</summary>
    static bool IsInUse(string library) =>
        library == (Environment.GetEnvironmentVariable(Library) ?? PythonLibrary.FindInstalled().FirstOrDefault());

    static async Task<(int ExitCode, string Output)> RunTests(string library)
    {
        string program = Path.ChangeExtension(typeof(EveryInterpreterTests).Assembly.Location, null);
        var start = new ProcessStartInfo(program, leftOut.SelectMany(type => new[] { "-class-", type.FullName! }))
        {
            Environment = { [Library] = library },
            RedirectStandardOutput = true,
        };
        using Process tests = Process.Start(start)!;
        string output = await tests.StandardOutput.ReadToEndAsync();
        await tests.WaitForExitAsync();
        return (tests.ExitCode, output);
    }
}
