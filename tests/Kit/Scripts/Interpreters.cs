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
        string versionsDirectory = Path.Combine(
            Environment.GetFolderPath(Environment.SpecialFolder.UserProfile),
            ".pyenv",
            "versions"
        );
        var pyenvDirectories = Directory.Exists(versionsDirectory)
            ? Directory.GetDirectories(versionsDirectory).Select(version => Path.Combine(version, "lib"))
            : [];
        var libraries = PythonLibrary.FindInstalled().Concat(PythonLibrary.FindIn(pyenvDirectories));
        if (Environment.GetEnvironmentVariable("PYTHON_LIBRARY") is { } configuredLibrary)
            libraries = libraries.Append(configuredLibrary);
        return libraries.Distinct();
    }
}
