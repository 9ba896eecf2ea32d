using System.Text.Json;
using Engine.Events;

namespace Engine;

/// <summary>
/// Loads and unloads scenes. One of the loaded scenes is the active scene, to which new objects are added. At the start, this is
/// an empty scene without a name.
/// </summary>
[ScriptApi]
public static class SceneManager
{
    /// <summary>
    /// The scene for objects that are kept when a scene replaces the others. It does not count as a loaded scene.
    /// </summary>
    static readonly Scene persistentScene = new("Kept", "");
    static readonly List<Scene> loadedScenes = [new("", "")];

    /// <summary>The unfinished loads of scenes that will replace the loaded ones.</summary>
    static readonly List<SceneLoadOperation> replacingLoads = [];

    /// <summary>The task that completes when the last requested scene has been opened.</summary>
    static Task lastOpening = Task.CompletedTask;

    public static Scene activeScene { get; private set; } = loadedScenes[0];

    public static int sceneCount => loadedScenes.Count;

    /// <summary>
    /// Gets the number of times that <see cref="LoadScene"/> has replaced all scenes, plus 1 when the program ends. Scenes that
    /// were requested before are not opened afterwards.
    /// </summary>
    [NoVAzaviz]
    public static int UnloadAllCount { get; private set; }

    /// <summary>Gets whether a scene that replaces the loaded ones is being loaded.</summary>
    [NoVAzaviz]
    public static bool IsReplacing => replacingLoads.Exists(load => load.IsStillRequested);

    /// <summary>Raised when a scene has been loaded and its objects have been created and enabled.</summary>
    public static event Action<Scene, LoadSceneMode>? SceneLoaded;

    public static event Action<Scene>? SceneUnloaded;

    /// <summary>Raised when the active scene has changed, with the previous and the new scene.</summary>
    public static event Action<Scene, Scene>? ActiveSceneChanged;

    /// <summary>Gets the scenes in which objects are searched: the loaded scenes, then the scene of kept objects.</summary>
    internal static Scene[] AllScenes { get; private set; } = [.. loadedScenes, persistentScene];

    public static Scene GetSceneAt(int index) => loadedScenes[index];

    /// <summary>Returns the loaded scene with the given name, or null if there is none.</summary>
    public static Scene? GetSceneByName(string name) => loadedScenes.Find(scene => scene.name == name);

    public static void SetActiveScene(Scene scene)
    {
        MainThread.Check();
        if (!loadedScenes.Contains(scene))
            throw new ArgumentException($"The scene \"{scene.name}\" cannot become active because it is not loaded.");
        if (scene == activeScene)
            return;
        Scene previous = activeScene;
        activeScene = scene;
        Listeners.Call(ActiveSceneChanged, previous, scene);
    }

    /// <summary>
    /// Loads a scene in the background. The name is that of its file without folder and extension. Returns null if no open bundle
    /// contains the scene.
    /// </summary>
    public static AsyncOperation? LoadSceneAsync(string name, LoadSceneMode mode = LoadSceneMode.Single)
    {
        MainThread.Check();
        if (Resources.FindScene(name) is not { } file)
        {
            Debug.LogError($"No open bundle contains the scene \"{name}\".");
            return null;
        }
        return LoadSceneAsync(file, mode);
    }

    /// <summary>
    /// Loads a scene from a file in the background. Use this if several bundles contain a scene of the same name.
    /// </summary>
    /// <param name="isStillRequested">
    /// Returns whether the scene is still needed; if not, it does not open. Can be called several times.
    /// </param>
    [NoVAzaviz]
    public static SceneLoadOperation LoadSceneAsync(SceneFile file, LoadSceneMode mode, Func<bool>? isStillRequested = null)
    {
        MainThread.Check();
        var operation = new SceneLoadOperation(isStillRequested);
        if (mode == LoadSceneMode.Single)
            replacingLoads.Add(operation);
        lastOpening = OpenAfter(lastOpening, Path.GetFileNameWithoutExtension(file.Path), file, mode, operation);
        return operation;
    }

    /// <summary>Loads a scene before the call returns. Returns null if no open bundle contains the scene.</summary>
    public static Scene? LoadScene(string name, LoadSceneMode mode = LoadSceneMode.Single)
    {
        MainThread.Check();
        if (Resources.FindScene(name) is not { } file)
        {
            Debug.LogError($"No open bundle contains the scene \"{name}\".");
            return null;
        }
        JsonDocument document = StoredFile.Parse(file.Text, file.Path);
        // This scene also replaces all scenes that were requested earlier and are still being loaded.
        if (mode == LoadSceneMode.Single)
            UnloadAllCount++;
        return Open(name, file, document, mode);
    }

    /// <summary>Unloads a scene in the next frame. Returns null if the scene is not loaded.</summary>
    public static AsyncOperation? UnloadSceneAsync(Scene scene)
    {
        if (!loadedScenes.Contains(scene))
            return null;
        scene.IsUnloading = true;
        var operation = new AsyncOperation();
        MainThread.Post(() =>
        {
            Unload(scene);
            operation.Finish();
        });
        return operation;
    }

    internal static void MakePersistent(SceneObject o)
    {
        // Ignore templates and destroyed objects, which belong to no scene.
        if (o.transform.parent is null && o.scene is { } scene && scene != persistentScene)
            SceneObject.MoveToScene(persistentScene, o);
    }

    /// <summary>
    /// Destroys all objects at the end of the program. Objects that are kept when scenes change are destroyed last.
    /// </summary>
    internal static void UnloadAll()
    {
        UnloadAllCount++;
        foreach (Scene scene in loadedScenes.ToArray())
            Unload(scene);
        foreach (SceneObject root in persistentScene.GetRootObjects())
            root.CompleteDestruction();
        // Destroy the objects that the callbacks have created in the meantime.
        Unload(activeScene);
    }

    /// <summary>
    /// Parses the scene on another thread and creates its objects in a later frame on the main thread. Scenes are opened in the
    /// order of the requests, regardless of their size: a scene that replaces the others must not remove scenes that were
    /// requested after it.
    /// </summary>
    static async Task OpenAfter(
        Task previousOpening,
        string name,
        SceneFile file,
        LoadSceneMode mode,
        SceneLoadOperation operation
    )
    {
        int unloadAllCount = UnloadAllCount;
        try
        {
            // Always continue later, even if parsing is fast: the calling method must return before a scene is replaced.
            JsonDocument document = await Task.Run(() => StoredFile.Parse(file.Text, file.Path))
                .ConfigureAwait(ConfigureAwaitOptions.ForceYielding | ConfigureAwaitOptions.ContinueOnCapturedContext);
            await previousOpening;
            if (unloadAllCount == UnloadAllCount && operation.IsStillRequested)
                operation.Scene = Open(name, file, document, mode);
        }
        catch (Exception e)
        {
            Debug.LogException(e);
        }
        replacingLoads.Remove(operation);
        operation.Finish();
    }

    static Scene Open(string name, SceneFile file, JsonDocument document, LoadSceneMode mode)
    {
        var scene = new Scene(name, file.Path);
        Scene previouslyActive = activeScene;
        Scene[] replacedScenes = mode == LoadSceneMode.Single ? [.. loadedScenes] : [];
        loadedScenes.Add(scene);
        AllScenes = [.. loadedScenes, persistentScene];
        if (mode == LoadSceneMode.Single)
        {
            activeScene = scene;
            Time.OnSceneLoaded();
        }
        foreach (Scene replacedScene in replacedScenes)
            Unload(replacedScene);
        using (document)
            if (scene.isLoaded)
                SceneObject.MoveToScene(scene, [.. StoredFile.ReadScene(document, file.Path)]);
        // A callback may have loaded another scene that replaced this one.
        if (!scene.isLoaded)
            return scene;
        if (mode == LoadSceneMode.Single)
            Listeners.Call(ActiveSceneChanged, previouslyActive, scene);
        Listeners.Call(SceneLoaded, scene, mode);
        return scene;
    }

    static void Unload(Scene scene)
    {
        if (!loadedScenes.Remove(scene))
            return;
        if (loadedScenes.Count == 0)
            loadedScenes.Add(new("", ""));
        AllScenes = [.. loadedScenes, persistentScene];
        // Objects that callbacks create during unloading must not be added to the scene that is being unloaded.
        if (activeScene == scene)
            SetActiveScene(loadedScenes[0]);
        scene.Unload();
        Listeners.Call(SceneUnloaded, scene);
    }
}

[ScriptApi]
public enum LoadSceneMode
{
    /// <summary>The scene replaces all loaded scenes.</summary>
    Single,

    /// <summary>The scene is added to the loaded scenes.</summary>
    Additive,
}
