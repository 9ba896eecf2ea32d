using Ambrix.AssetBundles;
using Engine;

namespace AK.Wwise;

// The objects of the listener and of the default emitters.
partial class WwiseProvider
{
    const string WwiseGlobalGameObjectName = "WwiseGlobal";
    const string AudioListenerGameObjectName = "AudioListener";
    const string SFXEmitterGameObjectName = "SFXEmitter";
    const string VoiceEmitterGameObjectName = "VoiceEmitter";
    const string MusicEmitterGameObjectName = "MusicEmitter";
    const string InitBank = "Init";

    bool InitWwiseHierarchyStructureFromAsset(SceneObject? template)
    {
        if (!template.Exists())
        {
            WwiseHelper.PrintLogError("WwiseProvider: Error: 需要加载并提供\"WwiseGlobal\" Prefab.");
            template =
                AssetSystem.LoadAssetSyncWithObj(WwiseHelper.WwiseGlobalPrefabAssetPath, typeof(SceneObject), false)
                as SceneObject;
            if (!template.Exists())
                return false;
        }
        SceneObject root = Engine.Object.Instantiate(template);
        root.name = root.name.Replace("(Clone)", "");
        var listener = root.transform.Find(AudioListenerGameObjectName)?.sceneObject;
        if (listener is null)
            return Fail(root, AudioListenerGameObjectName);

        var emitters = new SceneObject[3];
        string[] names = [SFXEmitterGameObjectName, VoiceEmitterGameObjectName, MusicEmitterGameObjectName];
        for (int i = 0; i < names.Length; i++)
        {
            if ((listener.transform.Find(names[i]) ?? root.transform.Find(names[i])) is not { } emitter)
                return Fail(root, names[i]);
            emitters[i] = emitter.sceneObject;
        }
        SetUp(root, listener, emitters);
        return true;
    }

    void InitWwiseHierarchyStructureAuto()
    {
        var root = new SceneObject(WwiseGlobalGameObjectName);
        SceneObject listener = Below(root, AudioListenerGameObjectName);
        SetUp(
            root,
            listener,
            [
                Below(listener, SFXEmitterGameObjectName),
                Below(listener, VoiceEmitterGameObjectName),
                Below(listener, MusicEmitterGameObjectName),
            ]
        );
    }

    void SetUp(SceneObject root, SceneObject listener, SceneObject[] emitters)
    {
        // Sounds continue while scenes change.
        Engine.Object.DontDestroyOnLoad(root);
        root.GetOrAddComponent<AkInitializer>();
        listener.GetOrAddComponent<AkAudioListener>();
        AkGameObj gameObject = listener.GetOrAddComponent<AkGameObj>();
        gameObject.IsUsingDefaultListeners = false;
        gameObject.Register();
        AkSoundEngine.AddDefaultListener(listener);
        (m_wwiseGlobalGameObject, m_audioListener) = (root, listener);
        (m_soundGameObject, m_voiceGameObject, m_musicGameObject) = (emitters[0], emitters[1], emitters[2]);
    }

    static bool Fail(SceneObject root, string missing)
    {
        WwiseHelper.PrintLogError($"WwiseProvider: Error: Can't find \"{missing}\" GameObject in \"WwiseGlobal.prefab\".");
        Engine.Object.Destroy(root);
        return false;
    }

    static SceneObject Below(SceneObject parent, string name)
    {
        var made = new SceneObject(name);
        made.transform.SetParent(parent.transform, worldPositionStays: false);
        return made;
    }
}
