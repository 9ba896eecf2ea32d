using Engine;

/// <summary>Specifies the notifications about a posted event, as flags.</summary>
[ScriptApi]
[Flags]
public enum AkCallbackType
{
    /// <summary>All sounds of the event have ended, for any reason.</summary>
    AK_EndOfEvent = 1,
}

/// <summary>The data of a sound notification.</summary>
[ScriptApi]
public class AkCallbackInfo
{
    internal AkCallbackInfo(object? cookie, ulong gameObjID) => (this.cookie, this.gameObjID) = (cookie, gameObjID);

    /// <summary>Gets the object that was passed when the event was posted.</summary>
    public object? cookie { get; }

    /// <summary>Gets the sound engine's ID of the scene object.</summary>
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

/// <summary>Defines the type of sound callbacks. They are called on the main thread, usually in the late update.</summary>
public static class AkCallbackManager
{
    public delegate void EventCallback(object? cookie, AkCallbackType type, AkCallbackInfo? info);
}
