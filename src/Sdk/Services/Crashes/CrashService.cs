using Sdk.Desktop;

namespace QSDK;

/// <summary>Collects information about errors that end the client, and reports them.</summary>
public static class CrashService
{
    public static AndroidScriptCallbackAdapter? ScriptCallback { get; set; }

    /// <summary>
    /// Returns the scripts' description of the error. It is empty if <see cref="ScriptCallback"/> is not set or the scripts
    /// cannot be called.
    /// </summary>
    public static string Describe()
    {
        if (ScriptCallback is not { } scripts)
            return "";
        string[] parts = [scripts.getCrashReason(), scripts.getCrashStack()];
        return string.Join('\n', parts.Where(part => part != ""));
    }

    /// <summary>
    /// Writes an error directly to the report file, because the services cannot report it if no further frame follows.
    /// </summary>
    /// <param name="count">The number of occurrences.</param>
    public static void Report(string name, string reason, string stack, int count) =>
        ReportFile.Current.Add(
            "fault",
            new()
            {
                ["name"] = name,
                ["reason"] = reason,
                ["stack"] = stack,
            },
            count
        );
}
