using System.Collections;
using System.Runtime.InteropServices;

namespace Interpreter.Runtime;

/// <summary>
/// Replaces the player's PYTHON... environment variables while the interpreter starts, and restores them afterwards, so that
/// programs that are started later are not affected. Environment variables are the only settings that all supported Python
/// versions share.
/// </summary>
sealed partial class TemporaryEnvironment : IDisposable
{
    readonly Dictionary<string, string> originalVariables = [];
    readonly IReadOnlyDictionary<string, string> temporaryVariables;

    public TemporaryEnvironment(IReadOnlyDictionary<string, string> variables)
    {
        temporaryVariables = variables;
        foreach (DictionaryEntry variable in Environment.GetEnvironmentVariables())
        {
            if (variable.Key is string name && name.StartsWith("PYTHON", StringComparison.Ordinal))
                originalVariables.Add(name, (string)variable.Value!);
        }
        Replace(originalVariables, temporaryVariables);
    }

    public void Dispose() => Replace(temporaryVariables, originalVariables);

    /// <summary>Changes the environment of the process, which the interpreter reads. .NET only changes its own copy.</summary>
    static void Replace(IReadOnlyDictionary<string, string> oldVariables, IReadOnlyDictionary<string, string> newVariables)
    {
        foreach (string name in oldVariables.Keys)
            UnsetVariable(name);
        foreach (var (name, value) in newVariables)
            SetVariable(name, value, overwrite: 1);
    }

    [LibraryImport("libc", EntryPoint = "setenv", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int SetVariable(string name, string value, int overwrite);

    [LibraryImport("libc", EntryPoint = "unsetenv", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int UnsetVariable(string name);
}
