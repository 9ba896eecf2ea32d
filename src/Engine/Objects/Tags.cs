namespace Engine;

/// <summary>The objects of all scenes by their tags, so that one is found without a search, even every frame.</summary>
static class Tags
{
    /// <summary>The tag of an object that has none; such objects are not listed.</summary>
    internal const string None = "Untagged";

    static readonly Dictionary<string, List<SceneObject>> objects = [];

    /// <summary>Those with a tag in the order of their creation, inactive and destroyed ones included.</summary>
    internal static List<SceneObject>? With(string tag) => objects.GetValueOrDefault(tag);

    internal static void Change(SceneObject o, string from, string to)
    {
        Remove(o, from);
        Add(o, to);
    }

    /// <summary>Follows an object into a scene or out of one.</summary>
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
