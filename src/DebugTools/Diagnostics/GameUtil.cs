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

    /// <summary>
    /// Returns a value of the Windows registry. The result is always empty, because this platform has no registry.
    /// </summary>
    public static string GetRegistryHkcuString(string registyPath, string keyName) =>
        HotFix.Replaces(422, out string result, registyPath, keyName) ? result : "";
}
