using Interpreter.CApi;

namespace Tests.Scripts;

/// <summary>
/// Finds the Python libraries that the client can use: those of the distribution and of pyenv, and the library that the
/// environment variable PYTHON_LIBRARY specifies.
/// </summary>
public static class Interpreters
{
    public static TheoryData<string> All => [.. Find()];

    public static IEnumerable<string> Find()
    {
        string versions = Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.UserProfile), ".pyenv", "versions");
        var managed = Directory.Exists(versions)
            ? Directory.GetDirectories(versions).Select(version => Path.Combine(version, "lib"))
            : [];
        var found = PythonLibrary.FindInstalled().Concat(PythonLibrary.FindIn(managed));
        if (Environment.GetEnvironmentVariable("PYTHON_LIBRARY") is { } named)
            found = found.Append(named);
        return found.Distinct();
    }
}
