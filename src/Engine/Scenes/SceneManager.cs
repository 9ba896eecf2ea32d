namespace Engine;

/// <summary>The loaded scenes. New objects go to the active one, which is there from the start.</summary>
public static class SceneManager
{
    static readonly Scene kept = new("Kept", "");
    static readonly List<Scene> loaded = [new("", "")];

    public static Scene activeScene { get; private set; } = loaded[0];

    public static int sceneCount => loaded.Count;

    /// <summary>Raised after another scene has become the active one, with the former and the new one.</summary>
    public static event Action<Scene, Scene>? ActiveSceneChanged;

    public static Scene GetSceneAt(int index) => loaded[index];

    public static Scene? GetSceneByName(string name) => loaded.Find(scene => scene.name == name);

    public static void SetActiveScene(Scene scene)
    {
        if (scene == activeScene)
            return;
        var former = activeScene;
        activeScene = scene;
        ActiveSceneChanged?.Invoke(former, scene);
    }

    internal static void Keep(SceneObject o) => o.transform.root.sceneObject.MoveToScene(kept);
}
