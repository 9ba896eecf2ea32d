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
public class InstalledInterpreterTests
{
    const string LibraryVariable = "PYTHON_LIBRARY";

    /// <summary>The tests that do not depend on the interpreter and would take most of the time.</summary>
    static readonly Type[] excludedTests =
    [
        typeof(InstalledInterpreterTests),
        typeof(GeneratorTests),
        typeof(StandardLibraryTests),
    ];

    /// <summary>All runs start together, so they take only as long as the slowest.</summary>
    static readonly Lazy<Dictionary<string, Task<(int, string)>>> testRuns = new(() =>
        Interpreters.Find().Where(library => !IsInUse(library)).ToDictionary(library => library, RunTests)
    );

    [Theory]
    [MemberData(nameof(Interpreters.All), MemberType = typeof(Interpreters))]
    public async Task TestsPassOnInstalledInterpreter(string library)
    {
        if (IsInUse(library))
            return;
        var (exitCode, output) = await testRuns.Value[library];
        Assert.True(exitCode == 0 && output.Contains("Failed: 0"), $"{library}:\n{output}");
    }

    /// <summary>Determines whether this process uses the library.</summary>
    static bool IsInUse(string library) =>
        library == (Environment.GetEnvironmentVariable(LibraryVariable) ?? PythonLibrary.FindInstalled().FirstOrDefault());

    static async Task<(int ExitCode, string Output)> RunTests(string library)
    {
        string program = Path.ChangeExtension(typeof(InstalledInterpreterTests).Assembly.Location, null);
        var startInfo = new ProcessStartInfo(program, excludedTests.SelectMany(type => new[] { "-class-", type.FullName! }))
        {
            Environment = { [LibraryVariable] = library },
            RedirectStandardOutput = true,
        };
        using Process process = Process.Start(startInfo)!;
        string output = await process.StandardOutput.ReadToEndAsync();
        await process.WaitForExitAsync();
        return (process.ExitCode, output);
    }
}
