/*
 * Runs the life cycle of the audio provider and holds the state that its sound, music and voice
 * playback share. Init checks and stores the settings and manifest, builds the object hierarchy,
 * loads the init bank and only then sets IsInit and starts the entry music. The language and
 * listener methods do nothing until that flag is set. UnInit clears the shared state, terminates
 * the engine and destroys the root object, after which Init can run again.
 */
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

    SceneObject? musicGameObject;
    string currentMusicEvent = "";
    bool isPlaylistStarted;

    /// <summary>The playing ID of the playlist, which the other music events control.</summary>
    uint musicPlayingID;
    string? localization;
    SceneObject? soundGameObject;
    SceneObject? voiceGameObject;
    SceneObject? wwiseGlobalGameObject;
    SceneObject? audioListener;
    AkCallbackManager.EventCallback? decBanksRefCallback;

    /// <summary>The result for objects that have never played a sound.</summary>
    readonly uint[] emptyPlayingIDs = [];

    /// <summary>The result of the last query. The next query overwrites it.</summary>
    readonly uint[] playingIDs = new uint[DefaultGetPlayingIDCount];

    /// <summary>
    /// Equals the value to which Reset returns musicPlayingID, so 0 means that no playlist is
    /// playing.
    /// </summary>
    public static uint InValidPlayingID => 0;
    public static string BGMEnterEventName => WwiseHelper.BGMEnterEventName;
    public static string BGMNoneEventName => WwiseHelper.BGMNoneEventName;

    public bool IsInit { get; private set; }

    public SceneObject? SoundGameObject => soundGameObject;
    public SceneObject? MusicGameObject => musicGameObject;
    public SceneObject? VoiceGameObject => voiceGameObject;

    /// <summary>
    /// Returns false if the provider is already initialized, if the settings or manifest are
    /// missing, or if a later step throws. Exceptions are logged and do not reach the caller.
    /// </summary>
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
            // The hierarchy is built in code only if the template did not supply one.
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
        // Reset keeps this field, so a language chosen before UnInit outlasts a new Init. The
        // initial language applies only while the field is null.
        localization ??= AkWwiseInitializationSettings.ActivePlatformSettings.initialLanguage;
        AkSoundEngine.StreamOpened += LogStream;
        PlayMusic(BGMEnterEventName);
        return true;
    }

    public void UnInit()
    {
        if (!IsInit)
            return;
        IsInit = false;
        // Reset sets the field to null, so the root must be remembered here to be destroyed at the
        // end.
        var root = wwiseGlobalGameObject;
        Reset();
        AkSoundEngineController.Terminate();
        AkSoundEngine.StreamOpened -= LogStream;
        Engine.Object.DestroyImmediate(root);
    }

    public bool SetLocalization(string language)
    {
        // The checks run in this order so that the engine is asked only when it is initialized and
        // the name is not empty. The stored language changes only if the engine accepts the new
        // one.
        if (!IsInit || string.IsNullOrEmpty(language) || AkSoundEngine.SetCurrentLanguage(language) != AKRESULT.AK_Success)
            return false;
        localization = language;
        return true;
    }

    /// <summary>Moves the listener and the default emitters that are its children.</summary>
    public void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation)
    {
        if (!IsInit || !audioListener.Exists())
            return;
        audioListener.transform.position = position;
        audioListener.transform.rotation = rotation;
    }

    bool InitWwiseConfigData(AkWwiseInitializationSettings? settings, WwiseBanksManifestAsset? manifest)
    {
        decBanksRefCallback = DecBanksRefCallback;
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

    /// <summary>
    /// Only drops references and clears collections. Destroying the objects and terminating the
    /// engine is left to UnInit.
    /// </summary>
    void Reset()
    {
        wwiseGlobalGameObject = audioListener = soundGameObject = voiceGameObject = musicGameObject = null;
        decBanksRefCallback = null;
        pooledBankItems.Clear();
        expiredBanks.Clear();
        loadedBankItems.Clear();
        currentMusicEvent = "";
        isPlaylistStarted = false;
        musicPlayingID = 0;
    }

    static void LogStream(string file) =>
        WwiseHelper.PrintLog($"{WwiseHelper.LoadStreamedFileMessage}{file}.{WwiseHelper.StreamedFileExtension}");
}
