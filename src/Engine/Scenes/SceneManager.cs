using System.Text.Json;
using Engine.Events;

namespace Engine;

/// <summary>
/// The loaded scenes. One of them is the active one, to which new objects go; there is always one, at first an empty scene
/// without a name.
/// </summary>
[ScriptApi]
public static class SceneManager
{
    /// <summary>Holds what stays when a scene replaces the others. It does not count among the loaded ones.</summary>
    static readonly Scene kept = new("Kept", "");
    static readonly List<Scene> loaded = [new("", "")];

    /// <summary>The unfinished loads whose scenes are to replace the others.</summary>
    static readonly List<SceneLoad> replacing = [];

    /// <summary>Ends when the scene that was asked for last has been opened.</summary>
    static Task lastOpening = Task.CompletedTask;

    public static Scene activeScene { get; private set; } = loaded[0];

    public static int sceneCount => loaded.Count;

    /// <summary>Counts the calls that have unloaded everything at once: scenes that were on their way do not come after one.</summary>
    [NoVAzaviz]
    public static int Endings { get; private set; }

    /// <summary>The open scenes go as soon as another one comes, which is on its way.</summary>
    [NoVAzaviz]
    public static bool IsReplacing => replacing.Exists(load => load.IsWanted);

    /// <summary>Raised when the objects of a scene are there and have been created and enabled.</summary>
    public static event Action<Scene, LoadSceneMode>? SceneLoaded;

    public static event Action<Scene>? SceneUnloaded;

    /// <summary>Raised when another scene has become the active one, with the former and the new one.</summary>
    public static event Action<Scene, Scene>? ActiveSceneChanged;

    /// <summary>Where objects are looked for: the loaded scenes, then what is kept.</summary>
    internal static Scene[] AllScenes { get; private set; } = [.. loaded, kept];

    public static Scene GetSceneAt(int index) => loaded[index];

    /// <summary>The loaded scene of that name, or null.</summary>
    public static Scene? GetSceneByName(string name) => loaded.Find(scene => scene.name == name);

    public static void SetActiveScene(Scene scene)
    {
        MainThread.Check();
        if (!loaded.Contains(scene))
            throw new ArgumentException($"the scene \"{scene.name}\" is not loaded");
        if (scene == activeScene)
            return;
        Scene former = activeScene;
        activeScene = scene;
        Listeners.Call(ActiveSceneChanged, former, scene);
    }

    /// <summary>
    /// Loads a scene by its name: that of its file, without folder and ending. The answer is null when no place that
    /// assets come from has it.
    /// </summary>
    public static AsyncOperation? LoadSceneAsync(string name, LoadSceneMode mode = LoadSceneMode.Single)
    {
        MainThread.Check();
        if (Resources.FindScene(name) is not { } file)
        {
            Debug.LogError($"there is no scene \"{name}\" in any open bundle");
            return null;
        }
        return LoadSceneAsync(file, mode);
    }

    /// <summary>Loads a scene whose file is known: other places may have a scene of that name.</summary>
    /// <param name="isWanted">Called before the scene opens. The scene does not open if the result is false.</param>
    [NoVAzaviz]
    public static SceneLoad LoadSceneAsync(SceneFile file, LoadSceneMode mode, Func<bool>? isWanted = null)
    {
        MainThread.Check();
        var operation = new SceneLoad(isWanted);
        if (mode == LoadSceneMode.Single)
            replacing.Add(operation);
        lastOpening = OpenAfter(lastOpening, Path.GetFileNameWithoutExtension(file.Path), file, mode, operation);
        return operation;
    }

    /// <summary>Loads a scene before the call returns; null when there is none of that name.</summary>
    public static Scene? LoadScene(string name, LoadSceneMode mode = LoadSceneMode.Single)
    {
        MainThread.Check();
        if (Resources.FindScene(name) is not { } file)
        {
            Debug.LogError($"there is no scene \"{name}\" in any open bundle");
            return null;
        }
        JsonDocument document = StoredFile.Parse(file.Text, file.Path);
        // Those that are still on their way were asked for before, so it would replace them as well.
        if (mode == LoadSceneMode.Single)
            Endings++;
        return Open(name, file, document, mode);
    }

    /// <summary>Unloads a scene with the next frame; null when it is not loaded.</summary>
    public static AsyncOperation? UnloadSceneAsync(Scene scene)
    {
        if (!loaded.Contains(scene))
            return null;
        scene.IsLeaving = true;
        var operation = new AsyncOperation();
        MainThread.Post(() =>
        {
            Unload(scene);
            operation.Finish();
        });
        return operation;
    }

    internal static void Keep(SceneObject o)
    {
        // A template stays one, and what is gone stays away.
        if (o.transform.parent is null && o.scene is { } scene && scene != kept)
            SceneObject.Enter(kept, o);
    }

    /// <summary>The end of the program: all objects are destroyed, those last that outlive scenes.</summary>
    internal static void UnloadAll()
    {
        Endings++;
        foreach (Scene scene in loaded.ToArray())
            Unload(scene);
        foreach (SceneObject root in kept.GetRootObjects())
            root.Dismantle();
        // Whatever the callbacks have made meanwhile.
        Unload(activeScene);
    }

    /// <summary>
    /// Reads the text on another thread; the objects are made on this one, with a later frame. Scenes come in the order in which they
    /// were asked for, however large they are: one that replaces the others must not take those along that are to stand beside it.
    /// </summary>
    static async Task OpenAfter(Task former, string name, SceneFile file, LoadSceneMode mode, SceneLoad operation)
    {
        int ending = Endings;
        try
        {
            // Even a text that is read at once replaces no scene within the call that asked for it.
            JsonDocument document = await Task.Run(() => StoredFile.Parse(file.Text, file.Path))
                .ConfigureAwait(ConfigureAwaitOptions.ForceYielding | ConfigureAwaitOptions.ContinueOnCapturedContext);
            await former;
            if (ending == Endings && operation.IsWanted)
                operation.Scene = Open(name, file, document, mode);
        }
        catch (Exception e)
        {
            Debug.LogException(e);
        }
        replacing.Remove(operation);
        operation.Finish();
    }

    static Scene Open(string name, SceneFile file, JsonDocument document, LoadSceneMode mode)
    {
        var scene = new Scene(name, file.Path);
        Scene formerlyActive = activeScene;
        Scene[] replaced = mode == LoadSceneMode.Single ? [.. loaded] : [];
        loaded.Add(scene);
        AllScenes = [.. loaded, kept];
        if (mode == LoadSceneMode.Single)
        {
            activeScene = scene;
            Time.SceneLoaded();
        }
        foreach (Scene old in replaced)
            Unload(old);
        using (document)
            if (scene.isLoaded)
                SceneObject.Enter(scene, [.. StoredFile.ReadScene(document, file.Path)]);
        // A callback may have loaded another one in its place.
        if (!scene.isLoaded)
            return scene;
        if (mode == LoadSceneMode.Single)
            Listeners.Call(ActiveSceneChanged, formerlyActive, scene);
        Listeners.Call(SceneLoaded, scene, mode);
        return scene;
    }

    static void Unload(Scene scene)
    {
        if (!loaded.Remove(scene))
            return;
        if (loaded.Count == 0)
            loaded.Add(new("", ""));
        AllScenes = [.. loaded, kept];
        // What the callbacks make on the way must not go to the scene that ends.
        if (activeScene == scene)
            SetActiveScene(loaded[0]);
        scene.Unload();
        Listeners.Call(SceneUnloaded, scene);
    }
}

[ScriptApi]
public enum LoadSceneMode
{
    /// <summary>The scene replaces all others.</summary>
    Single,

    /// <summary>The scene comes to the others.</summary>
    Additive,
}
