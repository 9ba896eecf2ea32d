using Sdk.Desktop;

namespace QSDK;

/// <summary>What is to be known about a fault that ends the client, beyond the fault itself.</summary>
public static class CrashService
{
    public static AndroidScriptCallbackAdapter? ScriptCallback { get; set; }

    /// <summary>What the scripts say about it; the empty text when nobody asked for that, or when they cannot be asked.</summary>
    public static string Describe()
    {
        if (ScriptCallback is not { } scripts)
            return "";
        string[] parts = [scripts.getCrashReason(), scripts.getCrashStack()];
        return string.Join('\n', parts.Where(part => part != ""));
    }

    /// <summary>Writes a fault into the report itself, for when there is no next frame in which the services could.</summary>
    /// <param name="count">How often it has come.</param>
    public static void Report(string name, string reason, string stack, int count) =>
        ReportFile.Own.Add(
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
