using System.Reflection;

namespace Engine;

/// <summary>Copies objects with all that belongs to them; references among the copied objects lead to the copies.</summary>
static class Copying
{
    internal static Object Instantiate(Object original, Transform? parent, (Vector3 position, Quaternion rotation)? place)
    {
        MainThread.Check();
        var source = original as SceneObject ?? (original as Component)?.sceneObject;
        var copies = new Dictionary<Object, Object>();
        if (source is null)
        {
            var asset = (Object)Activator.CreateInstance(original.GetType())!;
            CopyFields(original, asset, copies);
            asset.name = original.name + "(Clone)";
            return asset;
        }
        var copy = CopyTree(source, copies);
        foreach (var (from, to) in copies)
            if (from is Component and not Transform)
                CopyFields(from, to, copies);
        copy.name = source.name + "(Clone)";
        if (parent is not null)
            copy.transform.SetParent(parent, worldPositionStays: false);
        if (place is { } p)
            copy.transform.SetPositionAndRotation(p.position, p.rotation);
        if (parent is null)
            copy.MoveToScene(SceneManager.activeScene);
        return copies[original];
    }

    static SceneObject CopyTree(SceneObject from, Dictionary<Object, Object> copies)
    {
        var to = new SceneObject(from.name, from.activeSelf, scene: null) { tag = from.tag, layer = from.layer };
        copies[from] = to;
        copies[from.transform] = to.transform;
        to.transform.localPosition = from.transform.localPosition;
        to.transform.localRotation = from.transform.localRotation;
        to.transform.localScale = from.transform.localScale;
        foreach (var component in from.Components)
            if (component is not Transform)
                copies[component] = to.Attach(component.GetType());
        for (int i = 0; i < from.transform.childCount; i++)
            CopyTree(from.transform.GetChild(i).sceneObject, copies).transform.SetParent(to.transform, worldPositionStays: false);
        return to;
    }

    static void CopyFields(Object from, Object to, Dictionary<Object, Object> copies)
    {
        foreach (var field in from.GetType().GetFields(BindingFlags.Instance | BindingFlags.Public))
        {
            object? value = field.GetValue(from);
            field.SetValue(to, value is Object o && copies.TryGetValue(o, out var copy) ? copy : value);
        }
    }
}
