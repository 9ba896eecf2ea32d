using Engine;

namespace AK.Wwise;

/// <summary>
/// The implementation of <see cref="WwiseAudioManager"/>. It reads the events from the manifest, loads the sound banks while
/// their events are playing, and provides default emitters for events without an object.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class WwiseProvider
{
    const int DefaultGetPlayingIDCount = 512;

    SceneObject? m_musicGameObject;
    string m_currentMusicEvent = "";
    bool m_isBGMEnterEventTrigger;

    /// <summary>The playing ID of the playlist, which the other music events control.</summary>
    uint m_musicPlayingID;
    string? m_localization;
    SceneObject? m_soundGameObject;
    SceneObject? m_voiceGameObject;
    SceneObject? m_wwiseGlobalGameObject;
    SceneObject? m_audioListener;
    AkCallbackManager.EventCallback? m_decBanksRefCallback;

    /// <summary>The result for objects that have never played a sound.</summary>
    readonly uint[] m_emptyPlayingIDs = [];

    /// <summary>The result of the last query. It is overwritten by the next one.</summary>
    readonly uint[] m_playingIDs = new uint[DefaultGetPlayingIDCount];

    public static uint InValidPlayingID => 0;
    public static string BGMEnterEventName => WwiseHelper.BGMEnterEventName;
    public static string BGMNoneEventName => WwiseHelper.BGMNoneEventName;

    public bool IsInit { get; private set; }

    public SceneObject? SoundGameObject => m_soundGameObject;
    public SceneObject? MusicGameObject => m_musicGameObject;
    public SceneObject? VoiceGameObject => m_voiceGameObject;

    public bool Init(
        AkWwiseInitializationSettings? settings = null,
        WwiseBanksManifestAsset? manifest = null,
        SceneObject? template = null
    )
    {
        if (IsInit || !InitWwiseConfigData(settings, manifest))
            return false;
        try
        {
            if (!InitWwiseHierarchyStructureFromAsset(template))
                InitWwiseHierarchyStructureAuto();
            LoadInitBank();
        }
        catch (Exception e)
        {
            WwiseHelper.PrintLogError($"WwiseProvider: Error: 初始化失败: {e.Message}.");
            return false;
        }
        IsInit = true;
        m_localization ??= AkWwiseInitializationSettings.ActivePlatformSettings.initialLanguage;
        AkSoundEngine.StreamOpened += LogStream;
        PlayMusic(BGMEnterEventName);
        return true;
    }

    public void UnInit()
    {
        if (!IsInit)
            return;
        IsInit = false;
        var root = m_wwiseGlobalGameObject;
        Reset();
        AkSoundEngineController.Terminate();
        AkSoundEngine.StreamOpened -= LogStream;
        Engine.Object.DestroyImmediate(root);
    }

    public bool SetLocalization(string language)
    {
        if (!IsInit || string.IsNullOrEmpty(language) || AkSoundEngine.SetCurrentLanguage(language) != AKRESULT.AK_Success)
            return false;
        m_localization = language;
        return true;
    }

    /// <summary>Moves the listener and the default emitters that are its children.</summary>
    public void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation)
    {
        if (!IsInit || !m_audioListener.Exists())
            return;
        m_audioListener.transform.position = position;
        m_audioListener.transform.rotation = rotation;
    }

    bool InitWwiseConfigData(AkWwiseInitializationSettings? settings, WwiseBanksManifestAsset? manifest)
    {
        m_decBanksRefCallback = DecBanksRefCallback;
        if (!settings.Exists())
        {
            WwiseHelper.PrintLogError("WwiseProvider: Error: 需要加载并提供\"AkWwiseInitializationSettings\".");
            return false;
        }
        if (!manifest.Exists())
        {
            WwiseHelper.PrintLogError("WwiseProvider: Error: 需要加载并提供\"WwiseBanksManifestAsset\".");
            return false;
        }
        AkWwiseInitializationSettings.ActivePlatformSettings = settings;
        LoadWwiseBanksManifest(manifest);
        return true;
    }

    void Reset()
    {
        m_wwiseGlobalGameObject = m_audioListener = m_soundGameObject = m_voiceGameObject = m_musicGameObject = null;
        m_decBanksRefCallback = null;
        m_cachedLoadedBankItems.Clear();
        m_removeLoadedBankItems.Clear();
        m_loadedBankItems.Clear();
        m_currentMusicEvent = "";
        m_isBGMEnterEventTrigger = false;
        m_musicPlayingID = 0;
    }

    static void LogStream(string file) =>
        WwiseHelper.PrintLog($"{WwiseHelper.LoadStreamedFileMessage}{file}.{WwiseHelper.StreamedFileExtension}");
}
