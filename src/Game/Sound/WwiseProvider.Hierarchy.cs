/*
 * Sets up the scene objects through which sounds are heard and played: one listener and the
 * default emitters for sounds, voices and music. The tree is either instantiated from a template,
 * which can fail and then returns false, or built in code with the same names. Both ways end in
 * SetUp, which alone fills the shared fields, so a failed attempt leaves them unchanged. Other
 * parts of the class fall back on these emitters when a caller passes no object.
 */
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
    const string InitBankName = "Init";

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
        // Instantiating adds "(Clone)" to the name, so it is removed to give the root the name of
        // its template.
        root.name = root.name.Replace("(Clone)", "");
        var listener = root.transform.Find(AudioListenerGameObjectName)?.sceneObject;
        if (listener is null)
            return RejectTemplate(root, AudioListenerGameObjectName);

        var emitters = new SceneObject[3];
        // The order must match the indexes that SetUp reads: 0 for sounds, 1 for voices, 2 for
        // music.
        string[] names = [SFXEmitterGameObjectName, VoiceEmitterGameObjectName, MusicEmitterGameObjectName];
        for (int i = 0; i < names.Length; i++)
        {
            // An emitter may be a child of the listener or of the root; the one below the listener
            // wins.
            if ((listener.transform.Find(names[i]) ?? root.transform.Find(names[i])) is not { } emitter)
                return RejectTemplate(root, names[i]);
            emitters[i] = emitter.sceneObject;
        }
        SetUp(root, listener, emitters);
        return true;
    }

    void InitWwiseHierarchyStructureAuto()
    {
        var root = new SceneObject(WwiseGlobalGameObjectName);
        SceneObject listener = CreateChild(root, AudioListenerGameObjectName);
        SetUp(
            root,
            listener,
            [
                CreateChild(listener, SFXEmitterGameObjectName),
                CreateChild(listener, VoiceEmitterGameObjectName),
                CreateChild(listener, MusicEmitterGameObjectName),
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
        // Objects without listeners of their own are heard through the default listener.
        AkSoundEngine.AddDefaultListener(listener);
        (wwiseGlobalGameObject, audioListener) = (root, listener);
        (soundGameObject, voiceGameObject, musicGameObject) = (emitters[0], emitters[1], emitters[2]);
    }

    /// <summary>
    /// Destroys the instance, not the template, and returns false so that the caller can return the
    /// result directly.
    /// </summary>
    static bool RejectTemplate(SceneObject root, string missingName)
    {
        WwiseHelper.PrintLogError($"WwiseProvider: Error: Can't find \"{missingName}\" GameObject in \"WwiseGlobal.prefab\".");
        Engine.Object.Destroy(root);
        return false;
    }

    static SceneObject CreateChild(SceneObject parent, string name)
    {
        var child = new SceneObject(name);
        // Without keeping the world position, the child stays at the origin of its parent.
        child.transform.SetParent(parent.transform, worldPositionStays: false);
        return child;
    }
}
