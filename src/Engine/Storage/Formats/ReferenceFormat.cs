using System.Text.Json;

namespace Engine;

/// <summary>
/// A reference to an engine object: "#id" for one in the same file, a path for another asset, or an asset written out in
/// place. A field for a component may name the scene object that carries it, and the other way round.
/// </summary>
sealed class ReferenceFormat<T> : ValueFormat<T?>
    where T : Object
{
    public override void Read(ref T? value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Null)
        {
            value = null;
            return;
        }
        var found = json.ValueKind == JsonValueKind.Object ? reader.ReadAsset(json) : reader.Find(json.GetString()!, typeof(T));
        value = found is null
            ? null
            : (T?)found.As(typeof(T)) ?? throw new StoredFormException($"{found} is no {typeof(T).Name}");
    }

    public override void Write(T? value, StoreWriter writer) => writer.WriteReference(value);

    public override void Copy(T? from, ref T? to, CopiedObjects copies) => to = (T?)copies.Of(from);
}

static class References
{
    /// <summary>
    /// What an object gives when a <paramref name="type"/> is wanted: itself, or, since scene objects and components stand
    /// for each other, the one that belongs to it.
    /// </summary>
    internal static Object? As(this Object o, Type type) =>
        type.IsInstanceOfType(o) ? o
        : o is SceneObject sceneObject ? sceneObject.GetComponent(type)
        : type == typeof(SceneObject) ? (o as Component)?.sceneObject
        : null;
}
