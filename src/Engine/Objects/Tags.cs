namespace Engine;

/// <summary>An index of all scene objects by their tags. It makes a search by tag fast enough for every frame.</summary>
static class Tags
{
    /// <summary>The default tag. Objects with this tag are not in the index.</summary>
    internal const string None = "Untagged";

    static readonly Dictionary<string, List<SceneObject>> objectsByTag = [];

    /// <summary>
    /// Returns the objects with a tag in the order of their creation, including inactive and destroyed ones. If there are none,
    /// the list is null or empty.
    /// </summary>
    internal static List<SceneObject>? GetObjects(string tag) => objectsByTag.GetValueOrDefault(tag);

    internal static void ChangeTag(SceneObject o, string from, string to)
    {
        Remove(o, from);
        Add(o, to);
    }

    /// <summary>Updates the index when an object enters or leaves a scene.</summary>
    internal static void ChangeScene(SceneObject o, Scene? from, Scene? to)
    {
        if (from is null && to is not null)
            Add(o, o.tag);
        else if (from is not null && to is null)
            Remove(o, o.tag);
    }

    static void Add(SceneObject o, string tag)
    {
        if (tag == None)
            return;
        if (!objectsByTag.TryGetValue(tag, out var taggedObjects))
            objectsByTag[tag] = taggedObjects = [];
        int index = taggedObjects.Count;
        while (index > 0 && taggedObjects[index - 1].GetInstanceID() > o.GetInstanceID())
            index--;
        taggedObjects.Insert(index, o);
    }

    static void Remove(SceneObject o, string tag) => objectsByTag.GetValueOrDefault(tag)?.Remove(o);
}
