namespace Engine;

/// <summary>Which copy belongs to which original, while a tree of objects is copied.</summary>
public sealed class CopiedObjects
{
    readonly Dictionary<Object, Object> copies = [];

    internal CopiedObjects() { }

    internal void Add(Object original, Object copy) => copies.Add(original, copy);

    /// <summary>The copy of an object that is copied along; any other object is itself.</summary>
    public Object? Of(Object? original) => original is not null && copies.TryGetValue(original, out var copy) ? copy : original;

    /// <summary>Gives the copies of components the stored fields of their originals.</summary>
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
