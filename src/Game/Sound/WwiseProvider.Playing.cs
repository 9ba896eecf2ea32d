using Engine;

namespace AK.Wwise;

// Playback of music, stopping, seeking and queries.
partial class WwiseProvider
{
    public uint PlayMusic(string eventName)
    {
        uint playingID = PlayMusicForNow(eventName);
        // A timeline may already play this music. Store the choice in this case, too.
        if (m_currentMusicEvent == eventName)
            ChosenMusic = eventName;
        return playingID;
    }

    /// <summary>
    /// Plays music temporarily for a timeline. <see cref="ChosenMusic"/> does not change, and the timeline restores it at its
    /// end.
    /// </summary>
    internal uint PlayMusicForNow(string eventName)
    {
        if (!IsInit || eventName == m_currentMusicEvent)
            return 0;
        bool isEntry = eventName == BGMEnterEventName;
        if (isEntry && m_isBGMEnterEventTrigger)
        {
            WwiseHelper.PrintLog($"WwiseProvider: 不允许反复调用音乐初始化事件\"{BGMEnterEventName}\"");
            return 0;
        }
        uint playingID = PostEvent(eventName, m_musicGameObject, 0, 0, null, null);
        if (playingID == 0)
            return 0;
        m_currentMusicEvent = eventName;
        if (isEntry)
        {
            m_musicPlayingID = playingID;
            m_isBGMEnterEventTrigger = true;
        }
        return playingID;
    }

    internal string CurrentMusic => m_currentMusicEvent;

    /// <summary>Gets the event that was last passed to <see cref="PlayMusic"/>. Music of timelines is ignored.</summary>
    internal string ChosenMusic { get; private set; } = "";

    public void StopMusic()
    {
        if (IsInit)
            PlayMusic(BGMNoneEventName);
    }

    public bool IsMusicPlaying() =>
        IsInit
        && m_currentMusicEvent != ""
        && m_currentMusicEvent != BGMEnterEventName
        && m_currentMusicEvent != BGMNoneEventName;

    public void PlayBGMPlayListFromBeginning()
    {
        if (!IsInit || !AkSoundEngine.IsGameObjectRegister(m_musicGameObject) || m_musicPlayingID == 0)
            return;
        AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Pause, m_musicPlayingID);
        AkSoundEngine.Seek(m_musicPlayingID, 0f);
        AkSoundEngine.ExecuteActionOnPlayingID(AkActionOnEventType.AkActionOnEventType_Resume, m_musicPlayingID);
    }

    /// <summary>Stops the sounds of an object.</summary>
    /// <param name="eventName">The name of an event, or an empty string for all events of the object.</param>
    public void StopSound(string eventName = "", SceneObject? gameObject = null, int transitionTime = 0)
    {
        if (!IsInit)
            return;
        foreach (uint id in PlayingIDs(eventName, gameObject ?? m_soundGameObject))
            StopPlayingID(id, transitionTime);
    }

    public void StopVoice(string eventName = "", int transitionTime = 0) =>
        StopSound(eventName, m_voiceGameObject, transitionTime);

    public void StopPlayingID(uint playingID, int transitionTime = 0)
    {
        if (IsInit)
            AkSoundEngine.StopPlayingID(playingID, transitionTime);
    }

    public bool IsSoundEventPlaying(SceneObject? gameObject = null, string eventName = "") =>
        IsInit && PlayingIDs(eventName, gameObject ?? m_soundGameObject).Length > 0;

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
            PrintNoEmitter();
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

    /// <summary>Returns the length of an event in seconds, or -1 if it plays until it is stopped.</summary>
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
    Span<uint> PlayingIDs(string eventName, SceneObject? gameObject)
    {
        uint count = 0;
        uint[] ids = GetPlayingIDsFromGameObject(gameObject, ref count);
        var all = ids.AsSpan(0, (int)count);
        if (string.IsNullOrEmpty(eventName) || all.IsEmpty)
            return all;
        uint eventID = GetIDFromEventName(eventName);
        int found = 0;
        foreach (uint id in all)
            if (eventID != 0 && AkSoundEngine.GetEventIDFromPlayingID(id) == eventID)
                all[found++] = id;
        return all[..found];
    }

    uint[] GetPlayingIDsFromGameObject(SceneObject? gameObject, ref uint count)
    {
        if (!AkSoundEngine.IsGameObjectRegister(gameObject))
            return m_emptyPlayingIDs;
        if (count == 0)
            count = DefaultGetPlayingIDCount;
        AkSoundEngine.GetPlayingIDsFromGameObject(gameObject!, ref count, m_playingIDs);
        return m_playingIDs;
    }
}
