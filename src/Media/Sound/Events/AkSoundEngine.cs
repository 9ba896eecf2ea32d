using Engine;
using Engine.Sound;

/// <summary>
/// The sound engine as the game knows it. Sounds are in banks, and are asked for by events, which are posted on the scene object that
/// they come from.
/// </summary>
public static class AkSoundEngine
{
    public const uint AK_INVALID_PLAYING_ID = 0;

    /// <summary>A sound begins that is read while it plays; with the number of its file.</summary>
    public static event Action<string> StreamOpened
    {
        add => SoundEngine.StreamOpened += value;
        remove => SoundEngine.StreamOpened -= value;
    }

    /// <summary>Makes an object known that sounds come from; false for one that does not exist.</summary>
    public static bool RegisterGameObj(SceneObject? gameObject) => SoundEngine.Register(gameObject) is not null;

    public static bool IsGameObjectRegister(SceneObject? gameObject) => SoundEngine.Find(gameObject) is not null;

    /// <summary>Whoever hears the sounds; the last one counts.</summary>
    public static void AddDefaultListener(SceneObject listener) => SoundEngine.ListenerObject = listener;

    /// <summary>The number of the event as it plays now; 0 when no loaded bank has it.</summary>
    /// <param name="flags">Which <see cref="AkCallbackType"/> the callback wants.</param>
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

    /// <summary>The event that plays under a number; 0 when it is over.</summary>
    public static uint GetEventIDFromPlayingID(uint playingId) => SoundEngine.Find(playingId)?.EventId ?? 0;

    /// <summary>The number of the object that it comes from.</summary>
    public static ulong GetGameObjectFromPlayingID(uint playingId) => SoundEngine.Find(playingId)?.Emitter.Id ?? 0;

    /// <summary>Fills in what plays on an object, and says how much that is.</summary>
    public static void GetPlayingIDsFromGameObject(SceneObject gameObject, ref uint count, uint[] ids)
    {
        uint most = Math.Min(count, (uint)ids.Length);
        count = 0;
        foreach (PlayingEvent playing in SoundEngine.Playings)
            if (count < most && playing.Emitter.SceneObject == gameObject)
                ids[count++] = playing.Id;
    }

    /// <param name="gameObject">The number of the object; 0 for any.</param>
    /// <param name="playingId">0 for all that the event plays there.</param>
    public static AKRESULT SeekOnEvent(
        uint eventId,
        ulong gameObject,
        int milliseconds,
        bool toMarker = false,
        uint playingId = 0
    ) => Seek(eventId, gameObject, playingId, _ => milliseconds / 1000.0);

    /// <inheritdoc cref="SeekOnEvent(uint, ulong, int, bool, uint)"/>
    public static AKRESULT SeekOnEvent(uint eventId, ulong gameObject, float part, bool toMarker = false, uint playingId = 0) =>
        Seek(eventId, gameObject, playingId, wave => part * wave.Length);

    public static AKRESULT Seek(uint playingId, float part, bool toMarker = false) =>
        SeekOnEvent(GetEventIDFromPlayingID(playingId), 0, part, toMarker, playingId);

    public static void StopPlayingID(uint playingId, int milliseconds = 0) =>
        ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Stop, playingId, milliseconds);

    public static void ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingId, int milliseconds = 0)
    {
        if (SoundEngine.Find(playingId) is { } playing)
            Do(action, playing, milliseconds);
    }

    public static AKRESULT ExecuteActionOnEvent(
        uint eventId,
        AkActionOnEventType action,
        SceneObject gameObject,
        int milliseconds,
        AkCurveInterpolation curve
    )
    {
        foreach (PlayingEvent playing in SoundEngine.Playings)
            if (playing.EventId == eventId && playing.Emitter.SceneObject == gameObject)
                Do(action, playing, milliseconds, curve);
        return Result(SoundLibrary.Event(eventId) is not null);
    }

    public static AKRESULT SetState(string group, string state) => Result(SoundEngine.SetState(group, state));

    public static AKRESULT SetSwitch(string group, string value, SceneObject gameObject) =>
        Result(SoundEngine.Register(gameObject) is { } emitter && SoundEngine.SetSwitch(group, value, emitter));

    /// <param name="gameObject">The one that the value is for; none for all that have no value of their own.</param>
    public static AKRESULT SetRTPCValue(string name, float value, SceneObject? gameObject = null) =>
        Result(
            (gameObject is null || SoundEngine.Register(gameObject) is not null)
                && SoundEngine.SetParameter(name, value, SoundEngine.Find(gameObject))
        );

    /// <summary>How loud all that comes from an object is, from 0 to 1. There is one listener.</summary>
    public static AKRESULT SetGameObjectOutputBusVolume(SceneObject emitter, SceneObject? listener, float volume)
    {
        if (SoundEngine.Register(emitter) is not { } known || !float.IsFinite(volume))
            return AKRESULT.AK_Fail;
        known.Volume = volume;
        return AKRESULT.AK_Success;
    }

    /// <summary>Sounds that are posted from now on come from the banks of this language, where there are any.</summary>
    public static AKRESULT SetCurrentLanguage(string language)
    {
        // It becomes a folder's name.
        if (language.AsSpan().ContainsAny('/', '\\') || language is "." or "..")
            return AKRESULT.AK_Fail;
        SoundLibrary.Speak(language);
        return AKRESULT.AK_Success;
    }

    static AKRESULT Result(bool success) => success ? AKRESULT.AK_Success : AKRESULT.AK_Fail;

    static AKRESULT Seek(uint eventId, ulong gameObject, uint playingId, Func<StoredWave, double> seconds)
    {
        // What has come to its end in this very frame does not go on anywhere.
        SoundOutput.Mixer.Dispatch();
        bool any = false;
        foreach (PlayingEvent playing in SoundEngine.Playings)
        {
            bool isMeant =
                playing.EventId == eventId
                && !playing.HasEnded
                && (gameObject == 0 || playing.Emitter.Id == gameObject)
                && (playingId == 0 || playing.Id == playingId);
            if (!isMeant)
                continue;
            any = true;
            playing.Sounds.ForEach(sound => sound.Seek(seconds));
        }
        return Result(any);
    }

    static void Do(
        AkActionOnEventType action,
        PlayingEvent playing,
        int milliseconds,
        AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear
    )
    {
        float seconds = Math.Max(milliseconds, 0) / 1000f;
        foreach (PlayingSound sound in playing.Sounds)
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
