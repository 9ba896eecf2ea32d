namespace Engine;

// Looking for objects in all loaded scenes, those included that are kept when scenes change. Destroyed objects are not
// found, nor are inactive ones unless they are asked for.
public sealed partial class SceneObject
{
    /// <summary>The first active object of that name, in the order of the hierarchy.</summary>
    public static SceneObject? Find(string name)
    {
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            if (root.FindBelow(name) is { } found)
                return found;
        return null;
    }

    /// <summary>The active object with a tag that was created first.</summary>
    public static SceneObject? FindWithTag(string tag)
    {
        if (Tags.With(tag) is { } tagged)
            foreach (SceneObject o in tagged)
                if (o.activeInHierarchy && o.Exists())
                    return o;
        return null;
    }

    /// <summary>All active objects with a tag, in the order of their creation.</summary>
    public static SceneObject[] FindAllWithTag(string tag)
    {
        var found = Scratch<SceneObject>.Rent();
        FindAllWithTag(tag, found);
        SceneObject[] result = [.. found];
        Scratch<SceneObject>.Return(found);
        return result;
    }

    /// <summary>Adds the objects to a list of the caller's, who can use it again.</summary>
    [NoVAzaviz]
    public static void FindAllWithTag(string tag, List<SceneObject> results)
    {
        if (Tags.With(tag) is { } tagged)
            foreach (SceneObject o in tagged)
                if (o.activeInHierarchy && o.Exists())
                    results.Add(o);
    }

    /// <summary>The first component of a type, in the order of the hierarchy.</summary>
    public static Component? FindComponent(Type type, bool includeInactive = false)
    {
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            if (root.GetComponentInChildren(type, includeInactive) is { } found)
                return found;
        return null;
    }

    /// <inheritdoc cref="FindComponent(Type, bool)"/>
    public static T? FindComponent<T>(bool includeInactive = false)
        where T : class => FindComponent(typeof(T), includeInactive) as T;

    /// <summary>All components of a type, in the order of the hierarchy.</summary>
    public static Component[] FindComponents(Type type, bool includeInactive = false) =>
        [.. FindComponents<Component>(includeInactive).Where(type.IsInstanceOfType)];

    /// <inheritdoc cref="FindComponents(Type, bool)"/>
    public static T[] FindComponents<T>(bool includeInactive = false)
        where T : class
    {
        var found = Scratch<T>.Rent();
        foreach (Scene scene in SceneManager.AllScenes)
        foreach (SceneObject root in scene.Roots)
            root.GetComponentsInChildren(found, includeInactive);
        T[] result = [.. found];
        Scratch<T>.Return(found);
        return result;
    }

    SceneObject? FindBelow(string name)
    {
        if (!activeInHierarchy || !this.Exists())
            return null;
        if (this.name == name)
            return this;
        foreach (Transform child in transform.Children)
            if (child.sceneObject.FindBelow(name) is { } found)
                return found;
        return null;
    }
}
