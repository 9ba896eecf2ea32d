using Engine;

/// <summary>The kinds of news about a posted event, as flags.</summary>
[ScriptApi]
[Flags]
public enum AkCallbackType
{
    /// <summary>All its sounds have ended, for whatever reason.</summary>
    AK_EndOfEvent = 1,
}

/// <summary>What news about sounds is about.</summary>
[ScriptApi]
public class AkCallbackInfo
{
    internal AkCallbackInfo(object? cookie, ulong gameObjID) => (this.cookie, this.gameObjID) = (cookie, gameObjID);

    /// <summary>What was handed over with the event.</summary>
    public object? cookie { get; }

    /// <summary>The number that sounds know their scene object by.</summary>
    public ulong gameObjID { get; }
}

/// <inheritdoc/>
[ScriptApi]
public sealed class AkEventCallbackInfo : AkCallbackInfo
{
    internal AkEventCallbackInfo(object? cookie, ulong gameObjID, uint playingID, uint eventID)
        : base(cookie, gameObjID) => (this.playingID, this.eventID) = (playingID, eventID);

    public uint playingID { get; }
    public uint eventID { get; }
}

/// <summary>The forms that callbacks about sounds have. They come on the main thread, in the late update.</summary>
public static class AkCallbackManager
{
    public delegate void EventCallback(object? cookie, AkCallbackType type, AkCallbackInfo? info);
}
