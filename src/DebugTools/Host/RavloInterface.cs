using Engine;

namespace Ravlo;

/// <summary>
/// For a game that runs inside of another application, which would log the player in and show his keyboard. This client runs by itself, so
/// nobody has logged in that way, and nobody hears what scripts say here.
/// </summary>
[ScriptApi]
public static class RavloInterface
{
    public static bool _IsRavloLogin;

    public static bool IsRavloLogin() => _IsRavloLogin = false;

    public static bool CheckRavloLoginData() => false;

    public static string GetUID() => "";

    public static string GetRavloLoginInfo() => "";

    public static void NotifyRavloReplace(string replaceReason) { }

    public static void NotifyRavloInput(string extra) { }

    public static void SetUID(long uid) { }

    public static void NotifyRavloAuthFail() { }

    public static void SendText(string text) { }
}
