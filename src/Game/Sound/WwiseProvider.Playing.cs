using Engine;

namespace AK.Wwise;

// Playback of music, stopping, seeking and queries.
partial class WwiseProvider
{
    public uint PlayMusic(string eventName)
    {
        uint playingID = PlayTemporaryMusic(eventName);
        // A timeline may already play this music. Store the choice in this case, too.
        if (currentMusicEvent == eventName)
            SelectedMusic = eventName;
        return playingID;
    }

    /// <summary>
    /// Plays music temporarily for a timeline. <see cref="SelectedMusic"/> does not change, and the timeline restores it at its
    /// end.
    /// </summary>
    internal uint PlayTemporaryMusic(string eventName)
    {
        if (!IsInit || eventName == currentMusicEvent)
            return 0;
        bool isEntry = eventName == BGMEnterEventName;
        if (isEntry && isPlaylistStarted)
        {
            WwiseHelper.PrintLog($"WwiseProvider: 不允许反复调用音乐初始化事件\"{BGMEnterEventName}\"");
            return 0;
        }
        uint playingID = PostEvent(eventName, musicGameObject, 0, 0, null, null);
        if (playingID == 0)
            return 0;
        currentMusicEvent = eventName;
        if (isEntry)
        {
            musicPlayingID = playingID;
            isPlaylistStarted = true;
        }
        return playingID;
    }

    internal string CurrentMusic => currentMusicEvent;

    /// <summary>Gets the event that was last passed to <see cref="PlayMusic"/>. Music of timelines is ignored.</summary>
    internal string SelectedMusic { get; private set; } = "";

    public void StopMusic()
    {
        if (IsInit)
            PlayMusic(BGMNoneEventName);
    }

    public bool IsMusicPlaying() =>
        IsInit && currentMusicEvent != "" && currentMusicEvent != BGMEnterEventName && currentMusicEvent != BGMNoneEventName;

    public void PlayBGMPlayListFromBeginning()
    {
        if (!IsInit || !AkSoundEngine.IsGameObjectRegister(musicGameObject) || musicPlayingID == 0)
            return;
        AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Pause, musicPlayingID);
        AkSoundEngine.Seek(musicPlayingID, 0f);
        AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Resume, musicPlayingID);
    }

    /// <summary>Stops the sounds of an object.</summary>
    /// <param name="eventName">The name of an event, or an empty string for all events of the object.</param>
    public void StopSound(string eventName = "", SceneObject? gameObject = null, int transitionTime = 0)
    {
        if (!IsInit)
            return;
        foreach (uint id in GetPlayingIDs(eventName, gameObject ?? soundGameObject))
            StopPlayingID(id, transitionTime);
    }

    public void StopVoice(string eventName = "", int transitionTime = 0) => StopSound(eventName, voiceGameObject, transitionTime);

    public void StopPlayingID(uint playingID, int transitionTime = 0)
    {
        if (IsInit)
            AkSoundEngine.StopPlayingID(playingID, transitionTime);
    }

    public bool IsSoundEventPlaying(SceneObject? gameObject = null, string eventName = "") =>
        IsInit && GetPlayingIDs(eventName, gameObject ?? soundGameObject).Length > 0;

    public bool ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingID, int transitionTime = 0)
    {
        if (!IsInit)
            return false;
        AkSoundEngine.ExecuteActionOnPlayingID(action, playingID, transitionTime);
        return true;
    }

    public AKRESULT ExecuteActionOnEvent(
        uint eventID,
        AkActionOnEventType action,
        SceneObject? gameObject,
        int duration,
        AkCurveInterpolation curve
    )
    {
        if (!IsInit || !IsEventValid(eventID))
            return AKRESULT.AK_Fail;
        if (!gameObject.Exists())
        {
            LogMissingEmitter();
            return AKRESULT.AK_Fail;
        }
        return AkSoundEngine.RegisterGameObj(gameObject)
            ? AkSoundEngine.ExecuteActionOnEvent(eventID, action, gameObject, duration, curve)
            : AKRESULT.AK_Fail;
    }

    public bool SeekTimeOnPlayingID(uint playingID, int time) =>
        playingID != 0
        && AkSoundEngine.SeekOnEvent(
            AkSoundEngine.GetEventIDFromPlayingID(playingID),
            AkSoundEngine.GetGameObjectFromPlayingID(playingID),
            Math.Max(time, 0),
            false,
            playingID
        ) == AKRESULT.AK_Success;

    public bool SeekTimeOnPlayingID(uint playingID, float part) =>
        playingID != 0
        && AkSoundEngine.SeekOnEvent(
            AkSoundEngine.GetEventIDFromPlayingID(playingID),
            AkSoundEngine.GetGameObjectFromPlayingID(playingID),
            Mathf.Clamp01(part),
            false,
            playingID
        ) == AKRESULT.AK_Success;

    /// <summary>Returns the length of an event in seconds, -1 if it plays until it is stopped, or 0 if it is unknown.</summary>
    public float GetEventLength(string eventName)
    {
        if (GetEventDependencyInfo(eventName) is not { } record)
            return 0f;
        return record.DurationType == WwiseBanksManifestAsset.DurationTypeEnum.Infinite ? -1f : record.Duration;
    }

    public uint GetIDFromEventName(string eventName) => GetEventDependencyInfo(eventName)?.ID ?? 0;

    /// <summary>
    /// Returns the playing IDs of an event on an object, or those of all events if the name is empty. The result is only valid
    /// until the next call.
    /// </summary>
    Span<uint> GetPlayingIDs(string eventName, SceneObject? gameObject)
    {
        uint count = 0;
        uint[] ids = GetPlayingIDsFromGameObject(gameObject, ref count);
        var all = ids.AsSpan(0, (int)count);
        if (string.IsNullOrEmpty(eventName) || all.IsEmpty)
            return all;
        uint eventID = GetIDFromEventName(eventName);
        int matchCount = 0;
        foreach (uint id in all)
            if (eventID != 0 && AkSoundEngine.GetEventIDFromPlayingID(id) == eventID)
                all[matchCount++] = id;
        return all[..matchCount];
    }

    uint[] GetPlayingIDsFromGameObject(SceneObject? gameObject, ref uint count)
    {
        if (!AkSoundEngine.IsGameObjectRegister(gameObject))
            return emptyPlayingIDs;
        if (count == 0)
            count = DefaultGetPlayingIDCount;
        AkSoundEngine.GetPlayingIDsFromGameObject(gameObject!, ref count, playingIDs);
        return playingIDs;
    }
}
