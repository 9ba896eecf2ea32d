using System.Diagnostics;
using Interpreter.CApi;

namespace Interpreter.Tests;

/// <summary>
/// Runs all other tests of this project again on each interpreter version that the machine has, in a process of its own, since
/// a process can load only one. The names of the cases say which ran.
/// </summary>
public class EveryInterpreterTests
{
    const string Library = "PYTHON_LIBRARY";

    public static TheoryData<string> Interpreters() => [.. Find()];

    /// <summary>The first of each version. The distribution's own newest one is what the other tests use.</summary>
    static List<string> Find()
    {
        string versions = Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.UserProfile), ".pyenv", "versions");
        string[] built = Directory.Exists(versions) ? Directory.GetDirectories(versions) : [];
        var found = PythonLibrary
            .FindInstalled()
            .Concat(PythonLibrary.FindIn(built.Select(folder => Path.Combine(folder, "lib"))))
            .DistinctBy(Path.GetFileName)
            .ToList();
        Assert.True(found.Count > 0, "There is no interpreter to test with. Install the distribution's libpython3.");
        return found;
    }

    [Theory]
    [MemberData(nameof(Interpreters))]
    public async Task AllTestsPassOn(string library)
    {
        bool isSuchAProcess = Environment.GetEnvironmentVariable(Library) is not null;
        if (isSuchAProcess || library == PythonLibrary.FindInstalled().FirstOrDefault())
            return; // the tests around this one run on it
        var (exitCode, output) = await runs.Value[library];
        Assert.True(exitCode == 0, $"{library}:\n{output}");
    }

    /// <summary>They start together, which takes no longer than the slowest.</summary>
    static readonly Lazy<Dictionary<string, Task<(int, string)>>> runs = new(() =>
        Find().ToDictionary(library => library, RunTests)
    );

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
