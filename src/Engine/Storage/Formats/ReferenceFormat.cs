using System.Text.Json;

namespace Engine;

/// <summary>
/// Stores a reference to an engine object: "#id" for an object in the same file, a path for another asset, or the complete asset
/// as a JSON object. A reference to a component can name its scene object, and vice versa.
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
        var target = json.ValueKind == JsonValueKind.Object ? reader.ReadAsset(json) : reader.Find(json.GetString()!, typeof(T));
        value = target is null
            ? null
            : (T?)target.As(typeof(T)) ?? throw new StoredFormatException($"{target} is not a {typeof(T).Name}");
    }

    public override void Write(T? value, StoreWriter writer) => writer.WriteReference(value);

    public override void Copy(T? from, ref T? to, CopyMap copies) => to = (T?)copies.GetCopy(from);
}

static class ObjectConversion
{
    /// <summary>
    /// Converts an object to the <paramref name="type"/>. A scene object can be converted to one of its components, and a
    /// component to its scene object. Returns null if the conversion is not possible.
    /// </summary>
    internal static Object? As(this Object o, Type type) =>
        type.IsInstanceOfType(o) ? o
        : o is SceneObject sceneObject ? sceneObject.GetComponent(type)
        : type == typeof(SceneObject) ? (o as Component)?.sceneObject
        : null;
}
