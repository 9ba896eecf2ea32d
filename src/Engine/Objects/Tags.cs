namespace Engine;

/// <summary>An index of all scene objects by their tags. It makes a search by tag fast enough for every frame.</summary>
static class Tags
{
    /// <summary>The default tag. Objects with this tag are not in the index.</summary>
    internal const string None = "Untagged";

    static readonly Dictionary<string, List<SceneObject>> objects = [];

    /// <summary>
    /// Returns the objects with a tag in the order of their creation, including inactive and destroyed ones, or null if there are
    /// none.
    /// </summary>
    internal static List<SceneObject>? With(string tag) => objects.GetValueOrDefault(tag);

    internal static void Change(SceneObject o, string from, string to)
    {
        Remove(o, from);
        Add(o, to);
    }

    /// <summary>Updates the index when an object enters or leaves a scene.</summary>
    internal static void Move(SceneObject o, Scene? from, Scene? to)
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
        if (!objects.TryGetValue(tag, out var tagged))
            objects[tag] = tagged = [];
        int at = tagged.Count;
        while (at > 0 && tagged[at - 1].GetInstanceID() > o.GetInstanceID())
            at--;
        tagged.Insert(at, o);
    }

    static void Remove(SceneObject o, string tag) => objects.GetValueOrDefault(tag)?.Remove(o);
}
