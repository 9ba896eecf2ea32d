using Engine;
using Interpreter.Binding;
using Pellix;
using ScriptHost;

namespace VoskEngine;

/// <summary>Starts tools for developers.</summary>
[ScriptApi]
public static class PluginManager
{
    /// <summary>
    /// Connects the client to the debug desk in the setting "debug.desk", through which developers inspect the running game. Does
    /// nothing without this setting.
    /// </summary>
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

/// <summary>Passes commands to the scripts.</summary>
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
