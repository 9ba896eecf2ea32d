namespace Engine;

/// <summary>A set of scene objects that are loaded and unloaded together.</summary>
public sealed class Scene
{
    readonly List<SceneObject> roots = [];

    internal Scene(string name, string path)
    {
        this.name = name;
        this.path = path;
    }

    public string name { get; }

    /// <summary>Where the scene was loaded from; empty for one that was made by code.</summary>
    public string path { get; }

    public bool isLoaded { get; internal set; } = true;

    /// <summary>The objects without a parent, in order.</summary>
    public List<SceneObject> GetRootObjects() => [.. roots];

    internal void Add(SceneObject root) => roots.Add(root);

    internal void Remove(SceneObject root) => roots.Remove(root);

    public override string ToString() => name;
}
