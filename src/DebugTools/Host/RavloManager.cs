using System.Globalization;
using System.Text;
using System.Text.Json;
using Ambrix;
using Engine;
using Logging;
using ScriptHost;

namespace Ravlo;

/// <summary>
/// Receives messages from an application that hosts the game, and notifies the scripts. This class is not in use, because this
/// client has no host application. To use it, set <see cref="m_ThreadSynContext"/> and connect the events of
/// <see cref="SDK.PipeWrapper"/> to the two receiving methods, which can be called on any thread.
/// </summary>
public static class RavloManager
{
    const string Tag = "[RavloC#] ";

    /// <summary>The synchronization context of the main thread.</summary>
    public static SynchronizationContext? m_ThreadSynContext;
    public static bool isPipeConnected;
    public static bool isInitDone;
    public static bool isDestroy;
    public static string UserToken = "";
    public static int Type = -1;
    public static string UserUnique = "";
    public static UserData? UserData;
    public static string UserID = "";
    public static bool isReceiveLoginData;
    public static string GameUID = "";
    public static bool IsH5;
    public static int GameID = 20;
    public static readonly Lock m_Lock = new();

    public static void DoInit() { }

    public static void OnDestroy() { }

    /// <summary>Has no effect, because there is no host application.</summary>
    public static void SendText(string text) { }

    /// <summary>
    /// Receives the message with which the host application logs the player in. Only the first login is accepted, until
    /// <see cref="NotifyRavloAuthFail"/> is called.
    /// </summary>
    public static void OnStartGameInfo(byte[] bytes, int size)
    {
        string text = Encoding.Default.GetString(bytes, 0, size);
        Log("Ravlo OnStartGameInfo_H5: {0}", HideSecrets(text));
        string data;
        lock (m_Lock)
        {
            if (!IsLogin(text) || isReceiveLoginData)
                return;
            if (ReadLogin(text) is not { } login)
                return;
            UserID = login.userId;
            Log("OnStartGameInfo UID is {0}", UserID);
            (UserToken, Type, UserData) = (login.token, login.type, login.data);
            data = SerializeUserData();
            IsH5 = Type == 1 || Type != 0 && IsH5;
            isReceiveLoginData = true;
        }
        Post(() =>
        {
            Log("RavloRecv with KEY: Login => {0}", HideSecrets(text));
            VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "RAVLOPY_Login", UserToken, IsH5, GameID, UserID, data);
        });
    }

    /// <summary>
    /// Receives the messages of the host application that are not logins. Scripts are notified if a message contains text that
    /// the player has entered in the host application's text field; all other messages are only logged.
    /// </summary>
    public static void OnReceiveDataEvent(byte[] bytes, int size)
    {
        const string Key = "LoadEdit";
        string text = Encoding.Default.GetString(bytes, 0, size);
        Log("Ravlo OnReceiveDataEvent_H5: {0}", HideSecrets(text));
        if (IsLogin(text) || !text.Contains(Key, StringComparison.Ordinal))
            return;
        Post(() =>
        {
            Log($"RavloRecv with KEY: {Key} => {Printable.Escape(text)}");
            VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "RAVLOPY_" + Key, text);
        });
    }

    public static bool CheckRavloLoginData()
    {
        if (!isReceiveLoginData)
            Log("OnLoadReloginScene UserDataString is empty");
        return isReceiveLoginData;
    }

    public static void SetUID(long uid)
    {
        GameUID = uid.ToString(CultureInfo.InvariantCulture);
        Log("SetUID UID is {0}", GameUID);
    }

    public static string GetUID() => GameUID;

    public static string GetLoginInfo()
    {
        Log("GetLoginInfo");
        return JsonUtility.ToJson(
            new LoginInfo
            {
                isReceiveLoginData = isReceiveLoginData,
                is_h5 = IsH5,
                token = UserToken,
                game_id = GameID,
                data = SerializeUserData(),
                user_id = UserID,
            }
        );
    }

    /// <summary>Asks the host application to show its text field. Has no effect, because there is no host application.</summary>
    public static void NotifyRavloInput(string extra)
    {
        Log("NotifyRavloInput");
        SendText(JsonUtility.ToJson(new ShowEdit { extra = extra }));
    }

    public static void NotifyRavloKick(string msg)
    {
        Log("NotifyRavloKick");
        SendText(JsonUtility.ToJson(new Kick { userId = UserID, msg = msg }));
    }

    /// <summary>Permits another login after <see cref="OnStartGameInfo"/> has accepted one.</summary>
    public static void NotifyRavloAuthFail()
    {
        Log("NotifyRavloAuthFail");
        isReceiveLoginData = false;
        SendText(JsonUtility.ToJson(new ReLogin()));
    }

    /// <summary>Returns an ID for a message: the current time in milliseconds since 1970.</summary>
    public static string GetUnique() => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds().ToString(CultureInfo.InvariantCulture);

    static bool IsLogin(string text) => text.Contains("Login", StringComparison.Ordinal);

    static Login? ReadLogin(string text)
    {
        try
        {
            return JsonUtility.FromJson<Login>(text);
        }
        catch (JsonException exception)
        {
            XLog.Error($"{Tag}Cannot read the login message of the host application: {Printable.Escape(exception.Message)}");
            return null;
        }
    }

    static string SerializeUserData() => UserData is null ? "" : JsonUtility.ToJson(UserData);

    /// <summary>
    /// Returns the text of a message for the log. The content of login messages is replaced, because they contain the player's
    /// token.
    /// </summary>
    static string HideSecrets(string text) => IsLogin(text) ? $"Login, {text.Length} characters" : text;

    /// <param name="source">The text to log instead of the source file.</param>
    static void Log(string message, string source = "") =>
        XLog.Log(XLog.Level.Info, Tag + message, Printable.Escape(source), 1, "");

    static void Post(Action action) =>
        (m_ThreadSynContext ?? throw new InvalidOperationException("m_ThreadSynContext is not set.")).Post(_ => action(), null);
}
