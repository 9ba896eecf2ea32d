using System.Runtime.CompilerServices;
using Ambrix;
using Engine;
using ScriptHost;

namespace QSDK;

/// <summary>
/// Gets information from the scripts for a crash report. Scripts can only be called on the main thread; on other threads, the
/// information is empty.
/// </summary>
public sealed class AndroidScriptCallbackAdapter
{
    const string SourceFile = "Scripts/VoskPallad/QSDKWrapper";

    public string getCrashStack() => CallScript("GetPythonStack", "stackString: ");

    public string getCrashReason() => CallScript("GetCrashReason", "crashReason: ");

    public string getCrashName()
    {
        Log($"{nameof(AndroidScriptCallbackAdapter)} {nameof(getCrashName)}");
        return "CrashName";
    }

    static string CallScript(string function, string label, [CallerMemberName] string method = "")
    {
        if (!MainThread.IsCurrent)
            return "";
        Log($"{nameof(AndroidScriptCallbackAdapter)} {method}", method);
        string answer = VAzavizEnv.PyInvoke<string>("game_manager", function) ?? "";
        Log(label + answer, method);
        return answer;
    }

    static void Log(string text, [CallerMemberName] string method = "", [CallerLineNumber] int line = 0) =>
        XLog.Info(text, SourceFile, line, method);
}
