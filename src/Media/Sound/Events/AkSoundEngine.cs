using Engine;
using Engine.Sound;

/// <summary>
/// The sound engine. Sounds are stored in banks and are played by events, which the game posts on scene objects.
/// </summary>
public static class AkSoundEngine
{
    public const uint AK_INVALID_PLAYING_ID = 0;

    /// <summary>Raised when a sound starts that is decoded while it is played. The argument is the ID of its file.</summary>
    public static event Action<string> StreamOpened
    {
        add => SoundEngine.StreamOpened += value;
        remove => SoundEngine.StreamOpened -= value;
    }

    /// <summary>Registers a scene object as a source of sounds. Returns false if the object does not exist.</summary>
    public static bool RegisterGameObj(SceneObject? gameObject) => SoundEngine.Register(gameObject) is not null;

    public static bool IsGameObjectRegister(SceneObject? gameObject) => SoundEngine.Find(gameObject) is not null;

    /// <summary>Sets the object from whose position sounds are heard. It replaces the previous listener.</summary>
    public static void AddDefaultListener(SceneObject listener) => SoundEngine.ListenerObject = listener;

    /// <summary>
    /// Posts an event on an object. Returns the ID of the playing event, or 0 if the object does not exist or no loaded bank
    /// contains the event.
    /// </summary>
    /// <param name="flags">The <see cref="AkCallbackType"/> flags for which the callback is called.</param>
    public static uint PostEvent(
        uint eventId,
        SceneObject gameObject,
        uint flags = 0,
        AkCallbackManager.EventCallback? callback = null,
        object? cookie = null
    ) =>
        SoundEngine.Register(gameObject) is { } emitter
            ? SoundEngine.Post(eventId, emitter, flags, callback, cookie)?.Id ?? AK_INVALID_PLAYING_ID
            : AK_INVALID_PLAYING_ID;

    /// <summary>Returns the event ID of a playing event, or 0 if it has ended.</summary>
    public static uint GetEventIDFromPlayingID(uint playingId) => SoundEngine.Find(playingId)?.EventId ?? 0;

    /// <summary>Returns the ID of the scene object of a playing event, or 0 if it has ended.</summary>
    public static ulong GetGameObjectFromPlayingID(uint playingId) => SoundEngine.Find(playingId)?.Emitter.Id ?? 0;

    /// <summary>
    /// Writes the IDs of an object's playing events to the array and sets <paramref name="count"/> to their number. Initially,
    /// <paramref name="count"/> is the maximum number.
    /// </summary>
    public static void GetPlayingIDsFromGameObject(SceneObject gameObject, ref uint count, uint[] ids)
    {
        uint maxCount = Math.Min(count, (uint)ids.Length);
        count = 0;
        foreach (PlayingEvent playingEvent in SoundEngine.PlayingEvents)
            if (count < maxCount && playingEvent.Emitter.SceneObject == gameObject)
                ids[count++] = playingEvent.Id;
    }

    /// <param name="gameObject">The ID of the object, or 0 for all objects.</param>
    /// <param name="playingId">The ID of the playing event, or 0 for all.</param>
    public static AKRESULT SeekOnEvent(
        uint eventId,
        ulong gameObject,
        int milliseconds,
        bool toMarker = false,
        uint playingId = 0
    ) => Seek(eventId, gameObject, playingId, _ => milliseconds / 1000.0);

    /// <inheritdoc cref="SeekOnEvent(uint, ulong, int, bool, uint)"/>
    public static AKRESULT SeekOnEvent(
        uint eventId,
        ulong gameObject,
        float fraction,
        bool toMarker = false,
        uint playingId = 0
    ) => Seek(eventId, gameObject, playingId, wave => fraction * wave.Length);

    public static AKRESULT Seek(uint playingId, float fraction, bool toMarker = false) =>
        SeekOnEvent(GetEventIDFromPlayingID(playingId), 0, fraction, toMarker, playingId);

    public static void StopPlayingID(uint playingId, int milliseconds = 0) =>
        ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Stop, playingId, milliseconds);

    public static void ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingId, int milliseconds = 0)
    {
        if (SoundEngine.Find(playingId) is { } playingEvent)
            Execute(action, playingEvent, milliseconds);
    }

    public static AKRESULT ExecuteActionOnEvent(
        uint eventId,
        AkActionOnEventType action,
        SceneObject gameObject,
        int milliseconds,
        AkCurveInterpolation curve
    )
    {
        foreach (PlayingEvent playingEvent in SoundEngine.PlayingEvents)
            if (playingEvent.EventId == eventId && playingEvent.Emitter.SceneObject == gameObject)
                Execute(action, playingEvent, milliseconds, curve);
        return Result(SoundLibrary.FindEvent(eventId) is not null);
    }

    public static AKRESULT SetState(string group, string state) => Result(SoundEngine.SetState(group, state));

    public static AKRESULT SetSwitch(string group, string value, SceneObject gameObject) =>
        Result(SoundEngine.Register(gameObject) is { } emitter && SoundEngine.SetSwitch(group, value, emitter));

    /// <param name="gameObject">The object for which the value is set, or null for all objects without their own value.</param>
    public static AKRESULT SetRTPCValue(string name, float value, SceneObject? gameObject = null) =>
        Result(
            (gameObject is null || SoundEngine.Register(gameObject) is not null)
                && SoundEngine.SetParameter(name, value, SoundEngine.Find(gameObject))
        );

    /// <summary>
    /// Sets the volume of all sounds of an object, from 0 to 1. The listener is ignored, because there is only one.
    /// </summary>
    public static AKRESULT SetGameObjectOutputBusVolume(SceneObject emitter, SceneObject? listener, float volume)
    {
        if (SoundEngine.Register(emitter) is not { } registeredEmitter || !float.IsFinite(volume))
            return AKRESULT.AK_Fail;
        registeredEmitter.Volume = volume;
        return AKRESULT.AK_Success;
    }

    /// <summary>
    /// Sets the language of voices. It applies to sounds that are started later. Returns a failure if the name is invalid.
    /// </summary>
    public static AKRESULT SetCurrentLanguage(string language)
    {
        // The language is used as the name of a directory.
        if (language.AsSpan().ContainsAny('/', '\\') || language is "." or "..")
            return AKRESULT.AK_Fail;
        SoundLibrary.SetLanguage(language);
        return AKRESULT.AK_Success;
    }

    static AKRESULT Result(bool success) => success ? AKRESULT.AK_Success : AKRESULT.AK_Fail;

    static AKRESULT Seek(uint eventId, ulong gameObject, uint playingId, Func<StoredWave, double> seconds)
    {
        // Remove sounds that have ended in this frame, because they cannot seek any more.
        SoundOutput.Mixer.Dispatch();
        bool hasMatch = false;
        foreach (PlayingEvent playingEvent in SoundEngine.PlayingEvents)
        {
            bool isSelected =
                playingEvent.EventId == eventId
                && !playingEvent.HasEnded
                && (gameObject == 0 || playingEvent.Emitter.Id == gameObject)
                && (playingId == 0 || playingEvent.Id == playingId);
            if (!isSelected)
                continue;
            hasMatch = true;
            playingEvent.Sounds.ForEach(sound => sound.Seek(seconds));
        }
        return Result(hasMatch);
    }

    static void Execute(
        AkActionOnEventType action,
        PlayingEvent playingEvent,
        int milliseconds,
        AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear
    )
    {
        float seconds = Math.Max(milliseconds, 0) / 1000f;
        foreach (PlayingSound sound in playingEvent.Sounds)
        {
            switch (action)
            {
                case AkActionOnEventType.AkActionOnEventType_Stop:
                    sound.Stop(seconds, curve);
                    break;
                case AkActionOnEventType.AkActionOnEventType_Pause:
                    sound.Pause(seconds, curve);
                    break;
                case AkActionOnEventType.AkActionOnEventType_Resume:
                    sound.Resume(seconds, curve);
                    break;
                case AkActionOnEventType.AkActionOnEventType_Break:
                    sound.Break();
                    break;
            }
        }
    }
}
