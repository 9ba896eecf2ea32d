using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Copies objects, including their components and children. Only the fields that are also stored in files are copied; the others
/// have their initial values. References between the copied objects lead to the copies.
/// </summary>
static class Copying
{
    static readonly Stack<CopiedObjects> free = new();

    internal static Object Instantiate(Object original, Transform? parent, (Vector3 Position, Quaternion Rotation)? place)
    {
        MainThread.Check();
        if (original.IsDestroyed)
            throw new ArgumentException($"{original} cannot be copied because it has been destroyed.", nameof(original));
        var source = original as SceneObject ?? (original as Component)?.sceneObject;
        var copies = free.TryPop(out var used) ? used : new CopiedObjects();
        Object copy = source is null ? CopyAsset(original, copies) : CopyTree(source, copies);
        if (source is not null)
            copies.CopyFields();
        Object result = copies.Of(original)!;
        copies.Clear();
        free.Push(copies);

        copy.name = original.name + "(Clone)";
        if (copy is SceneObject sceneObject)
            Enter(sceneObject, Transform.Present(parent), place);
        else
            (copy as SettingsAsset)?.Loaded();
        return result;
    }

    /// <summary>Copies the stored fields of a component to another component of the same class.</summary>
    internal static void CopyFields(Component from, Component to)
    {
        var copies = free.TryPop(out var used) ? used : new CopiedObjects();
        StoredType.Of(from.GetType()).Copy(from, to, copies);
        copies.Clear();
        free.Push(copies);
    }

    static void Enter(SceneObject copy, Transform? parent, (Vector3 Position, Quaternion Rotation)? place)
    {
        copy.transform.Join(parent);
        if (place is { } at)
            copy.transform.SetPositionAndRotation(at.Position, at.Rotation);
        if (parent is null)
            SceneObject.Enter(SceneManager.activeScene, copy);
        else
            copy.FollowParent();
    }

    /// <summary>Creates the objects and their components. Their fields are copied later, when all copies exist.</summary>
    static SceneObject CopyTree(SceneObject from, CopiedObjects copies)
    {
        var to = new SceneObject(from.name, from.activeSelf, (Transform)from.transform.Kind.Make())
        {
            tag = from.tag,
            layer = from.layer,
        };
        copies.Add(from, to);
        foreach (var component in CollectionsMarshal.AsSpan(from.Components))
            if (component.Exists())
                copies.Add(component, component is Transform ? to.transform : to.Attach(component.GetType()));
        foreach (var child in CollectionsMarshal.AsSpan(from.transform.Children))
            if (child.Exists())
                CopyTree(child.sceneObject, copies).transform.Join(to.transform);
        return to;
    }

    static Object CopyAsset(Object from, CopiedObjects copies)
    {
        // Textures and meshes contain more than stored fields.
        Object to = (from as IOwnForm)?.Copy() ?? MakeAnother(from);
        copies.Add(from, to);
        StoredType.Of(from.GetType()).Copy(from, to, copies);
        return to;
    }

    static Object MakeAnother(Object from) =>
        from.GetType().GetConstructor(Type.EmptyTypes) is null
            ? throw new NotSupportedException($"{from} cannot be copied because its type has no constructor without parameters.")
            : (Object)Activator.CreateInstance(from.GetType())!;
}
