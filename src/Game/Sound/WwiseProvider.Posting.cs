/*
 * Turns requests to play a sound into posted events and keeps the needed banks loaded meanwhile.
 * The Play methods choose a default emitter and call the private PostEvent, which checks the
 * object and the name before PostEventImp loads the banks and posts. Banks of an infinite event
 * are held by a reference that the end callback releases, and those of other events by a time
 * limit. The result is a playing ID, or 0 if nothing was played.
 */
using Engine;
using static AkCallbackManager;

namespace AK.Wwise;

// Posting of events.
partial class WwiseProvider
{
    const uint EndOfEventFlag = (uint)AkCallbackType.AK_EndOfEvent;

    /// <summary>
    /// The flags are a bit mask of callback types. With the default of 0, the callback is never
    /// called.
    /// </summary>
    public uint PlaySound(
        string eventName,
        SceneObject? emitter = null,
        int seekTime = 0,
        uint flags = 0,
        EventCallback? callback = null
    ) => !IsInit ? 0 : PostEvent(eventName, emitter ?? soundGameObject, seekTime, flags, null, callback);

    public uint PlaySound(string eventName, SceneObject? emitter, int seekTime, uint flags, Action? action) =>
        !IsInit ? 0 : PostEvent(eventName, emitter ?? soundGameObject, seekTime, flags, action, null);

    public uint PlayVoice(
        string eventName,
        SceneObject? emitter = null,
        uint flags = 0,
        EventCallback? callback = null,
        int seekTime = 0
    ) => !IsInit ? 0 : PostEvent(eventName, emitter ?? voiceGameObject, seekTime, flags, null, callback);

    /// <summary>
    /// Requests the end notification itself, so callers pass no flags.
    /// </summary>
    public uint PlayVoice(string eventName, SceneObject? emitter, Action? onEnd, int seekTime = 0) =>
        !IsInit ? 0 : PostEvent(eventName, emitter ?? voiceGameObject, seekTime, EndOfEventFlag, onEnd, null);

    public uint PlayUISound(string eventName, SceneObject? emitter = null, int seekTime = 0) =>
        !IsInit ? 0 : PostEvent(eventName, emitter ?? soundGameObject, seekTime, 0, null, null);

    public uint PostEvent(uint eventID, SceneObject? gameObject) =>
        GetEventName(eventID, gameObject) is { Length: > 0 } name ? PostEvent(name, gameObject, 0, 0, null, null) : 0;

    /// <summary>
    /// Calls PostEventImp directly to pass the cookie on, so a failed post returns 0 without
    /// calling the callback. The object exists here, because GetEventName returns an empty name
    /// otherwise.
    /// </summary>
    public uint PostEvent(uint eventID, SceneObject? gameObject, uint flags, EventCallback? callback, object? cookie = null) =>
        GetEventName(eventID, gameObject) is { Length: > 0 } name
            ? PostEventImp(name, gameObject!, flags, null, callback, 0, cookie)
            : 0;

    /// <summary>Posts an event. A callback for the end of the event is called even if the event could not be played.</summary>
    uint PostEvent(string eventName, SceneObject? gameObject, int seekTime, uint flags, Action? action, EventCallback? callback)
    {
        uint playingID = 0;
        if (!gameObject.Exists())
            LogMissingEmitter();
        else if (IsEventValid(eventName))
            playingID = PostEventImp(eventName, gameObject, flags, action, callback, seekTime, null);
        if (playingID == 0 && (flags & EndOfEventFlag) != 0)
        {
            // Runs before this method returns. For example, PlayVoice with an unknown name and an
            // onEnd action invokes the action here and then returns 0.
            action?.Invoke();
            callback?.Invoke(null, AkCallbackType.AK_EndOfEvent, null);
        }
        return playingID;
    }

    uint PostEventImp(
        string eventName,
        SceneObject gameObject,
        uint flags,
        Action? action,
        EventCallback? callback,
        int seekTime,
        object? cookie
    )
    {
        // Register the object first, so that no bank is loaded for an object that cannot play sounds.
        if (!AkSoundEngine.RegisterGameObj(gameObject))
            return 0;
        // Posting retries the load until the download is over, which clears the flag.
        if (isInitBankDownloading)
            LoadInitBank();
        // The name must have been validated by the caller, because the indexer throws for an
        // unknown key.
        var record = events[eventName];
        foreach (string bank in record.SoundBankList)
            LoadSoundBank(bank);
        bool isInfinite = record.DurationType == WwiseBanksManifestAsset.DurationTypeEnum.Infinite;
        // An infinite event always needs the end notification to release its banks. The callback
        // still gets the original flags, so a caller who passed 0 does not see this extra
        // notification.
        uint playingID = AkSoundEngine.PostEvent(
            record.ID,
            gameObject,
            isInfinite ? flags | EndOfEventFlag : flags,
            CreateEventCallBack(flags, action, callback, isInfinite),
            cookie
        );
        if (playingID == 0)
        {
            // Keep missing banks registered for a while, so that they are not searched again for each event. Banks that are being
            // downloaded are tried again immediately.
            IncBanksRef(record.SoundBankList.Where(bank => !IsLoadedBank(bank) && !AkBankManager.IsDownloading(bank)), false);
            return 0;
        }
        // The playing ID limits the seek to the instance that was just posted.
        if (seekTime != 0)
            AkSoundEngine.SeekOnEvent(record.ID, 0, seekTime, false, playingID);
        // An event of 3 seconds keeps its banks for at least 3 + 120 = 123 seconds. An infinite
        // one adds a reference instead, which its end removes.
        IncBanksRef(record.SoundBankList, isInfinite, record.Duration);
        return playingID;
    }

    EventCallback? CreateEventCallBack(uint flags, Action? action, EventCallback? callback, bool releasesBanks)
    {
        // No delegate is needed if there are no banks to release and nobody to notify.
        if (!releasesBanks && (flags == 0 || (action is null && callback is null)))
            return null;
        var release = releasesBanks ? decBanksRefCallback : null;
        return (cookie, type, information) =>
        {
            try
            {
                if ((flags & (uint)type) != 0)
                {
                    action?.Invoke();
                    callback?.Invoke(cookie, type, information);
                }
            }
            finally
            {
                // Runs in the finally block, so that an exception in the caller's code cannot
                // leave the reference count raised and the banks loaded.
                if (type == AkCallbackType.AK_EndOfEvent)
                    release?.Invoke(cookie, type, information);
            }
        };
    }

    string GetEventName(uint eventID, SceneObject? gameObject)
    {
        if (!IsInit)
            return "";
        if (!gameObject.Exists())
        {
            LogMissingEmitter();
            return "";
        }
        return IsEventValid(eventID) ? eventNames[eventID] : "";
    }

    static void LogMissingEmitter() => WwiseHelper.PrintLogError("WwiseProvider: Error: 发声体游戏对象为空.");
}
