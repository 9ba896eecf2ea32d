using Engine;

namespace Ravlo;

/// <summary>
/// The interface to an application that hosts the game, logs the player in and provides a text field. This client has no host
/// application, so there is never such a login, and messages are ignored.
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
