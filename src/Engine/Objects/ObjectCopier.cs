using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Copies objects, including their components and children. Only the fields that are also stored in files are copied; the
/// others have their initial values, unless an <see cref="ICopyHook"/> sets them. References between the copied objects lead to
/// the copies.
/// </summary>
static class ObjectCopier
{
    static readonly Stack<CopyMap> pool = new();

    internal static Object Instantiate(Object original, Transform? parent, (Vector3 Position, Quaternion Rotation)? pose)
    {
        MainThread.Check();
        if (original.IsDestroyed)
            throw new ArgumentException($"{original} cannot be copied because it has been destroyed.", nameof(original));
        var source = original as SceneObject ?? (original as Component)?.sceneObject;
        var copies = pool.TryPop(out var pooledMap) ? pooledMap : new CopyMap();
        Object copy = source is null ? CopyAsset(original, copies) : CopyTree(source, copies);
        if (source is not null)
            copies.CopyFields();
        Object result = copies.GetCopy(original)!;
        copies.Clear();
        pool.Push(copies);

        copy.name = original.name + "(Clone)";
        if (copy is SceneObject sceneObject)
            AddToScene(sceneObject, Transform.GetCurrent(parent), pose);
        else
            (copy as SettingsAsset)?.InvokeOnLoad();
        return result;
    }

    /// <summary>Copies the stored fields of a component to another component of the same class.</summary>
    internal static void CopyFields(Component from, Component to)
    {
        var copies = pool.TryPop(out var pooledMap) ? pooledMap : new CopyMap();
        StoredType.Get(from.GetType()).Copy(from, to, copies);
        copies.Clear();
        pool.Push(copies);
    }

    static void AddToScene(SceneObject copy, Transform? parent, (Vector3 Position, Quaternion Rotation)? pose)
    {
        copy.transform.AttachTo(parent);
        if (pose is { } worldPose)
            copy.transform.SetPositionAndRotation(worldPose.Position, worldPose.Rotation);
        if (parent is null)
            SceneObject.MoveToScene(SceneManager.activeScene, copy);
        else
            copy.UpdateFromParent();
    }

    /// <summary>Creates the objects and their components. Their fields are copied later, when all copies exist.</summary>
    static SceneObject CopyTree(SceneObject from, CopyMap copies)
    {
        var to = new SceneObject(from.name, from.activeSelf, (Transform)from.transform.TypeInfo.CreateComponent())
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
                CopyTree(child.sceneObject, copies).transform.AttachTo(to.transform);
        return to;
    }

    static Object CopyAsset(Object from, CopyMap copies)
    {
        // Textures and meshes contain more than stored fields.
        Object to = (from as ICustomFileFormat)?.Copy() ?? CreateInstance(from);
        copies.Add(from, to);
        StoredType.Get(from.GetType()).Copy(from, to, copies);
        return to;
    }

    static Object CreateInstance(Object from) =>
        from.GetType().GetConstructor(Type.EmptyTypes) is null
            ? throw new NotSupportedException($"{from} cannot be copied because its type has no constructor without parameters.")
            : (Object)Activator.CreateInstance(from.GetType())!;
}
