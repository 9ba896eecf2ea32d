using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Settings of the client that scripts can change.</summary>
[ScriptApi]
public static class VoskConfig
{
    /// <summary>The code name of the project, which is used for log files.</summary>
    public const string PROJECT_CODE = "halvorn";

    public static string GetProjectCode() => HotFix.Replaces(308, out string result) ? result : PROJECT_CODE;

    /// <summary>Sets <see cref="VAzavizEnv.isThrowCsTrace"/>.</summary>
    public static void SetIsThrowCsTrace(bool enable)
    {
        if (HotFix.Replaces(309, enable))
            return;
        VAzavizEnv.isThrowCsTrace = enable;
    }

    /// <summary>Sets <see cref="VAzavizEnv.isPrintCsTraceback"/>.</summary>
    public static void SetIsPrintCsTraceback(bool enable)
    {
        if (HotFix.Replaces(310, enable))
            return;
        VAzavizEnv.isPrintCsTraceback = enable;
    }

    /// <inheritdoc cref="VAzavizEnv.DebugInfo"/>
    public static void VAzavizDebugInfo()
    {
        if (HotFix.Replaces(311))
            return;
        VAzavizEnv.DebugInfo();
    }
}
