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

    /// <summary>Where the scene was loaded from; empty for one that was made by code.</summary>
    public string path { get; }

    /// <summary>False once the scene is unloaded.</summary>
    public bool isLoaded { get; private set; } = true;

    /// <summary>Somebody has unloaded it, and it goes with the next frame.</summary>
    [NoVAzaviz]
    public bool IsLeaving { get; internal set; }

    internal List<SceneObject> Roots { get; private set; } = [];

    /// <summary>The objects without a parent, in order.</summary>
    public SceneObject[] GetRootObjects() => [.. Roots.Where(root => root.Exists())];

    public override string ToString() => name;

    internal void Unload()
    {
        isLoaded = false;
        // Nobody has to be taken from the list one by one.
        var roots = Roots;
        Roots = [];
        foreach (SceneObject root in roots)
            root.Dismantle();
    }
}
