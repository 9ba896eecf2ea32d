namespace Engine;

/// <summary>A set of scene objects that are loaded and unloaded together.</summary>
[ScriptApi]
public sealed class Scene
{
    internal Scene(string name, string path)
    {
        this.name = name;
        this.path = path;
    }

    public string name { get; }

    /// <summary>Gets the path from which the scene was loaded, or an empty string for a scene that was created by code.</summary>
    public string path { get; }

    /// <summary>Gets whether the scene is loaded. The value is false after it has been unloaded.</summary>
    public bool isLoaded { get; private set; } = true;

    /// <summary>
    /// Gets whether the scene has been unloaded by <see cref="SceneManager.UnloadSceneAsync"/> or will be in the next frame.
    /// </summary>
    [NoVAzaviz]
    public bool IsUnloading { get; internal set; }

    internal List<SceneObject> Roots { get; private set; } = [];

    /// <summary>Returns the objects without a parent in their order.</summary>
    public SceneObject[] GetRootObjects() => [.. Roots.Where(root => root.Exists())];

    public override string ToString() => name;

    internal void Unload()
    {
        isLoaded = false;
        // Replace the whole list: removing the objects one by one would be slow.
        var roots = Roots;
        Roots = [];
        foreach (SceneObject root in roots)
            root.CompleteDestruction();
    }
}
