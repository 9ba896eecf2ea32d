using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Starts tools that are not part of the game itself.</summary>
[ScriptApi]
public static class PluginManager
{
    /// <summary>Lets developers look into the running game from afar. There is no such tool yet, so the call only says that.</summary>
    public static void PellixStart()
    {
        if (HotFix.Replaces(303))
            return;
        Debug.LogWarning("There is no remote debugging in this client.");
    }
}
