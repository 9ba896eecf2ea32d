using System.Collections;
using System.Runtime.InteropServices;

namespace Interpreter.Runtime;

/// <summary>
/// The only settings that all interpreter versions take alike are environment variables. This puts ours in place of the
/// player's own PYTHON... variables while the interpreter starts, and the player's back afterwards, so that programs
/// started later see nothing of it.
/// </summary>
sealed partial class StartEnvironment : IDisposable
{
    readonly Dictionary<string, string> players = [];
    readonly IReadOnlyDictionary<string, string> ours;

    public StartEnvironment(IReadOnlyDictionary<string, string> variables)
    {
        ours = variables;
        foreach (DictionaryEntry variable in Environment.GetEnvironmentVariables())
        {
            if (variable.Key is string name && name.StartsWith("PYTHON", StringComparison.Ordinal))
                players.Add(name, (string)variable.Value!);
        }
        Replace(players, ours);
    }

    public void Dispose() => Replace(ours, players);

    /// <summary>.NET keeps a copy of the environment for itself; the interpreter reads the process's own.</summary>
    static void Replace(IReadOnlyDictionary<string, string> old, IReadOnlyDictionary<string, string> next)
    {
        foreach (string name in old.Keys)
            UnsetVariable(name);
        foreach (var (name, value) in next)
            SetVariable(name, value, overwrite: 1);
    }

    [LibraryImport("libc", EntryPoint = "setenv", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int SetVariable(string name, string value, int overwrite);

    [LibraryImport("libc", EntryPoint = "unsetenv", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int UnsetVariable(string name);
}
