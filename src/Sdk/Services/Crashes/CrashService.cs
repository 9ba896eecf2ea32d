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
}
