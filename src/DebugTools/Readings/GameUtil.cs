using Engine;
using ScriptHost;

namespace VoskEngine;

[ScriptApi]
public static class GameUtil
{
    public static void QuitGame()
    {
        if (!HotFix.Replaces(421))
            Application.Quit();
    }

    /// <summary>A value of a registry that this system does not have: always empty.</summary>
    public static string GetRegistryHkcuString(string registyPath, string keyName) =>
        HotFix.Replaces(422, out string result, registyPath, keyName) ? result : "";
}
