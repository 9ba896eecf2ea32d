namespace Engine;

// Finding objects in all loaded scenes and among the objects that are kept when scenes change. Destroyed objects are not found.
// Inactive objects are only found on request.
public sealed partial class SceneObject
{
    /// <summary>Returns the first active object with the given name, in hierarchy order, or null if there is none.</summary>
    public static SceneObject? Find(string name)
    {
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            if (root.FindInHierarchy(name) is { } match)
                return match;
        return null;
    }

    /// <summary>Returns the active object with the given tag that was created first, or null if there is none.</summary>
    public static SceneObject? FindWithTag(string tag)
    {
        if (Tags.GetObjects(tag) is { } taggedObjects)
            foreach (SceneObject o in taggedObjects)
                if (o.activeInHierarchy && o.Exists())
                    return o;
        return null;
    }

    /// <summary>Returns all active objects with the given tag, in the order of their creation.</summary>
    public static SceneObject[] FindAllWithTag(string tag)
    {
        var matches = ListPool<SceneObject>.Rent();
        FindAllWithTag(tag, matches);
        SceneObject[] result = [.. matches];
        ListPool<SceneObject>.Return(matches);
        return result;
    }

    /// <summary>Adds all active objects with the given tag to a list, which the caller can reuse.</summary>
    [NoVAzaviz]
    public static void FindAllWithTag(string tag, List<SceneObject> results)
    {
        if (Tags.GetObjects(tag) is { } taggedObjects)
            foreach (SceneObject o in taggedObjects)
                if (o.activeInHierarchy && o.Exists())
                    results.Add(o);
    }

    /// <summary>Returns the first component of a type in all scenes, in hierarchy order, or null if there is none.</summary>
    public static Component? FindComponent(Type type, bool includeInactive = false)
    {
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            if (root.GetComponentInChildren(type, includeInactive) is { } match)
                return match;
        return null;
    }

    /// <inheritdoc cref="FindComponent(Type, bool)"/>
    public static T? FindComponent<T>(bool includeInactive = false)
        where T : class => FindComponent(typeof(T), includeInactive) as T;

    /// <summary>Returns all components of a type in all scenes, in hierarchy order.</summary>
    public static Component[] FindComponents(Type type, bool includeInactive = false) =>
        [.. FindComponents<Component>(includeInactive).Where(type.IsInstanceOfType)];

    /// <inheritdoc cref="FindComponents(Type, bool)"/>
    public static T[] FindComponents<T>(bool includeInactive = false)
        where T : class
    {
        var matches = ListPool<T>.Rent();
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            root.GetComponentsInChildren(matches, includeInactive);
        T[] result = [.. matches];
        ListPool<T>.Return(matches);
        return result;
    }

    SceneObject? FindInHierarchy(string name)
    {
        if (!activeInHierarchy || !this.Exists())
            return null;
        if (this.name == name)
            return this;
        foreach (Transform child in transform.Children)
            if (child.sceneObject.FindInHierarchy(name) is { } match)
                return match;
        return null;
    }
}
