using Engine;
using Interpreter.Binding;
using Pellix;
using ScriptHost;

namespace VoskEngine;

/// <summary>Starts tools that are not part of the game itself.</summary>
[ScriptApi]
public static class PluginManager
{
    /// <summary>Lets developers look into the running game from the desk that the setting "debug.desk" names. Without one it does nothing.</summary>
    public static void PellixStart()
    {
        if (!HotFix.Replaces(303))
            API.Start(new PellixSettings(), new PellixScriptExecutor());
    }
}

sealed class PellixSettings : BaseSettings
{
    public override string ProjectKey => Settings.Get("debug.deskKey", "");
    public override string ServiceUri => Settings.Get("debug.desk", "");
    public override bool AllowsCommands => Settings.Get("debug.deskCommands", false);
}

/// <summary>Hands commands to the scripts.</summary>
sealed class PellixScriptExecutor : IScriptExecutor
{
    public void ExecuteConsoleCommand(string command, out string result, out string error)
    {
        Debug.Log(command);
        using var script = PyObject.Import("utils.instruction_utils");
        result = script.CallMethod<string>("ParseAndRun", command);
        error = "";
        Debug.Log("gmResult is " + result);
    }
}
