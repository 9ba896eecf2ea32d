namespace Engine;

/// <summary>Maps original objects to their copies while a hierarchy of objects is copied.</summary>
public sealed class CopiedObjects
{
    readonly Dictionary<Object, Object> copies = [];

    internal CopiedObjects() { }

    internal void Add(Object original, Object copy) => copies.Add(original, copy);

    /// <summary>Returns the copy of an object, or the object itself if it was not copied.</summary>
    public Object? Of(Object? original) => original is not null && copies.TryGetValue(original, out var copy) ? copy : original;

    /// <summary>Copies the stored fields of all components to their copies.</summary>
    internal void CopyFields()
    {
        foreach (var (original, copy) in copies)
            if (original is Component component)
                component.Kind.Stored.Copy(original, copy, this);
        foreach (var (original, copy) in copies)
            if (copy is ICopyHook hook)
                Tell(hook, (Component)original);
    }

    void Tell(ICopyHook copy, Component original) => ((Component)copy).Guard(_ => copy.CopiedFrom(original, this));

    internal void Clear() => copies.Clear();
}
