using Engine;

namespace AK.Wwise;

// What plays: music, stopping, seeking, questions.
partial class WwiseProvider
{
    public uint PlayMusic(string eventName)
    {
        uint playingID = PlayMusicForNow(eventName);
        // It may have been playing already, because of a timeline.
        if (m_currentMusicEvent == eventName)
            ChosenMusic = eventName;
        return playingID;
    }

    /// <summary>Plays the music of a timeline, which gives back what was chosen.</summary>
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

    /// <summary>The same without the music of timelines.</summary>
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

    /// <param name="eventName">None for all that the object plays.</param>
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

    /// <summary>In seconds; -1 for what goes on until it is stopped.</summary>
    public float GetEventLength(string eventName)
    {
        if (GetEventDependencyInfo(eventName) is not { } record)
            return 0f;
        return record.DurationType == WwiseBanksManifestAsset.DurationTypeEnum.Infinite ? -1f : record.Duration;
    }

    public uint GetIDFromEventName(string eventName) => GetEventDependencyInfo(eventName)?.ID ?? 0;

    /// <summary>What an object plays of an event, or of all when none is named. It holds until the next question.</summary>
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
