namespace Engine;

/// <summary>Maps original objects to their copies while a hierarchy of objects is copied.</summary>
public sealed class CopyMap
{
    readonly Dictionary<Object, Object> copies = [];

    internal CopyMap() { }

    internal void Add(Object original, Object copy) => copies.Add(original, copy);

    /// <summary>Returns the copy of an object, or the object itself if it was not copied.</summary>
    public Object? GetCopy(Object? original) =>
        original is not null && copies.TryGetValue(original, out var copy) ? copy : original;

    /// <summary>
    /// Copies the stored fields of all components to their copies, then calls <see cref="ICopyHook.OnCopied"/> on the copies.
    /// </summary>
    internal void CopyFields()
    {
        foreach (var (original, copy) in copies)
            if (original is Component component)
                component.TypeInfo.StoredType.Copy(original, copy, this);
        foreach (var (original, copy) in copies)
            if (copy is ICopyHook hook)
                NotifyCopy(hook, (Component)original);
    }

    void NotifyCopy(ICopyHook hook, Component original) => ((Component)hook).InvokeSafely(_ => hook.OnCopied(original, this));

    internal void Clear() => copies.Clear();
}
