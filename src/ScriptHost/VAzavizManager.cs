using Ambrix;
using Engine;
using ScriptHost;

namespace VoskProject;

/// <summary>Stores the result of the last debug command, so that the tool that sent the command can read it.</summary>
[ScriptApi]
public sealed class VAzavizManager
{
    VAzavizManager() { }

    public static VAzavizManager Instance => field ??= new();

    public string GetGMResultStr()
    {
        if (HotFix.Replaces(13, out string result, this))
            return result;
        return VAzavizEnv.GMResultStr;
    }

    public void SetGMResultStr(string result_str)
    {
        if (HotFix.Replaces(14, this, result_str))
            return;
        VAzavizEnv.GMResultStr = result_str;
    }

    /// <summary>Stops the interpreter.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(12, this))
            return;
        PythonEnvManager.Destory();
    }
}
