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

    /// <summary>Returns an empty string, because this platform has no Windows registry.</summary>
    public static string GetRegistryHkcuString(string registyPath, string keyName) =>
        HotFix.Replaces(422, out string result, registyPath, keyName) ? result : "";
}
