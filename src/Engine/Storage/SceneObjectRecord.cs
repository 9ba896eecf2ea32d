/*
 * Loads scene objects in two passes and writes them recursively. In the first pass, CreateObject
 * builds the tree, registers the IDs and sets simple properties, while the JSON of transforms and
 * components is only collected in a list. Read then works through this list, when every ID is
 * known. Errors are reported per property or component, so that the rest still loads. Writing
 * leaves out default values and whatever IsStored rejects.
 */
using System.Text.Json;

namespace Engine;

/// <summary>
/// Reads and writes a scene object in a JSON file, with its name, tag, layer and active state, its transform, its components by
/// type name, and its children.
/// </summary>
static class SceneObjectRecord
{
    /// <summary>
    /// Returns whether the JSON describes a scene object. Otherwise, it describes an asset, whose fields are under the name of
    /// its type.
    /// </summary>
    internal static bool IsSceneObject(JsonElement json) =>
        json.EnumerateObject().All(p => p.Name is "id" or "name")
        || json.EnumerateObject().Any(p => p.Name is "tag" or "layer" or "active" or "transform" or "components" or "children");

    /// <summary>
    /// Reads an object or a list of objects. All objects and components are created before any fields are read, so that fields
    /// can refer to every object in the file.
    /// </summary>
    internal static List<SceneObject> Read(JsonElement json, StoreReader reader)
    {
        var pendingFields = new List<(Component, JsonElement)>();
        var roots = new List<SceneObject>();
        foreach (JsonElement element in json.ValueKind == JsonValueKind.Array ? json.EnumerateArray().AsEnumerable() : [json])
        {
            if (CreateObject(element, reader, pendingFields) is not { } root)
                continue;
            roots.Add(root);
            // The whole tree below this root exists by now, with names and layers set, but the
            // fields of its components are still unread.
            reader.OnCreated?.Invoke(root);
        }
        foreach (var (component, fields) in pendingFields)
        {
            // The transform may have been replaced by one of another type.
            Component target = component is Transform ? component.sceneObject.transform : component;
            // The reader takes the object and component named in error messages from the owner, so
            // it has to be set before the fields are read.
            reader.Owner = target;
            reader.Read(target, fields);
        }
        return roots;
    }

    /// <summary>
    /// Creates an object with its components and children. Returns null only if the JSON is not an
    /// object. A property that fails is reported, and the object is kept without it.
    /// </summary>
    static SceneObject? CreateObject(JsonElement json, StoreReader reader, List<(Component, JsonElement)> pendingFields)
    {
        if (json.ValueKind != JsonValueKind.Object)
        {
            reader.Report($"{json.GetRawText()} is not a scene object");
            return null;
        }
        // These are the values for properties that the file leaves out. Write relies on this when
        // it omits "active" for an active object.
        var o = new SceneObject("", active: true, new Transform());
        foreach (JsonProperty property in json.EnumerateObject())
        {
            // Set again for each property, because reading "children" makes the child the owner.
            // An error in a later property would otherwise be reported for the child.
            reader.Owner = o;
            try
            {
                ReadProperty(o, property, reader, pendingFields);
            }
            catch (Exception e)
            {
                reader.Report(property.Name, e);
            }
        }
        return o;
    }

    /// <summary>
    /// Applies one property, in the order of the file. Exceptions, such as for a "children" value
    /// that is not a list, are left to CreateObject, which reports them under the property's name.
    /// </summary>
    static void ReadProperty(
        SceneObject o,
        JsonProperty property,
        StoreReader reader,
        List<(Component, JsonElement)> pendingFields
    )
    {
        JsonElement value = property.Value;
        switch (property.Name)
        {
            case "id":
                // If an ID occurs twice, the error is logged and references keep leading to the
                // first object.
                reader.RegisterId(value, o);
                break;
            case "name":
                o.name = StoreReader.GetString(value);
                break;
            case "tag":
                o.tag = StoreReader.GetString(value);
                break;
            case "layer":
                o.layer = LayerFormat.Read(value);
                break;
            case "active":
                o.SetActive(value.GetBoolean());
                break;
            case "transform":
                pendingFields.Add((o.transform, value));
                break;
            case "components":
                foreach (JsonElement component in value.EnumerateArray())
                    CreateComponent(o, component, reader, pendingFields);
                break;
            case "children":
                foreach (JsonElement child in value.EnumerateArray())
                    CreateObject(child, reader, pendingFields)?.transform.AttachTo(o.transform);
                break;
            default:
                // The list repeats the case labels above. A new case needs an entry here, too,
                // because the warning prints these names and takes its spelling hint from them.
                reader.ReportUnknownField(
                    typeof(SceneObject),
                    property.Name,
                    ["id", "name", "tag", "layer", "active", "transform", "components", "children"]
                );
                break;
        }
    }

    /// <summary>
    /// Attaches a component and queues its fields. Exceptions are caught here and not in the
    /// caller, where they would end the loop and lose the remaining components of the object.
    /// </summary>
    static void CreateComponent(SceneObject o, JsonElement json, StoreReader reader, List<(Component, JsonElement)> pendingFields)
    {
        try
        {
            if (AssetRecord.ReadType(json, typeof(Component), reader, out JsonElement fields) is not { } type)
                return;
            Component component = o.Attach(type);
            // Queued before the ID is read, so that a component with an invalid ID, such as null,
            // still gets its fields.
            pendingFields.Add((component, fields));
            if (json.TryGetProperty("id", out JsonElement id))
                reader.RegisterId(id, component);
        }
        catch (Exception e)
        {
            reader.Report("components", e);
        }
    }

    internal static void WriteScene(IEnumerable<SceneObject> roots, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        writer.Json.WriteStartArray("objects");
        foreach (var root in roots.Where(IsStored))
            Write(root, writer);
        writer.Json.WriteEndArray();
        writer.Json.WriteEndObject();
    }

    /// <summary>
    /// Writes an object and its subtree. The object itself is not checked with IsStored, so the
    /// callers in this class filter first.
    /// </summary>
    internal static void Write(SceneObject o, StoreWriter writer)
    {
        Utf8JsonWriter json = writer.Json;
        json.WriteStartObject();
        writer.WriteId(o, o.name);
        json.WriteString("name", o.name);
        if (o.tag != Tags.None)
            json.WriteString("tag", o.tag);
        if (o.layer != 0)
        {
            json.WritePropertyName("layer");
            LayerFormat.Write(o.layer, json);
        }
        if (!o.activeSelf)
            json.WriteBoolean("active", false);
        // Only a plain Transform is written here. One of a derived type goes into the "components"
        // list, and WriteComponents skips exactly the plain type, so that no transform is written
        // twice.
        if (o.transform.GetType() == typeof(Transform) && !o.transform.IsAtOrigin)
        {
            json.WritePropertyName("transform");
            StoredType.Get(typeof(Transform)).Write(o.transform, writer);
        }
        WriteComponents(o, writer);
        // Checked in advance so that no empty list is written if all children are excluded.
        if (o.transform.Children.Any(child => IsStored(child.sceneObject)))
        {
            json.WriteStartArray("children");
            foreach (var child in o.transform.Children.Where(child => IsStored(child.sceneObject)))
                Write(child.sceneObject, writer);
            json.WriteEndArray();
        }
        json.WriteEndObject();
    }

    static void WriteComponents(SceneObject o, StoreWriter writer)
    {
        var components = o.Components.Where(c => IsStored(c) && c.GetType() != typeof(Transform)).ToList();
        if (components.Count == 0)
            return;
        writer.Json.WriteStartArray("components");
        foreach (var component in components)
        {
            writer.Json.WriteStartObject();
            // For a Light component on an object named Lamp, the second argument is "Lamp.Light".
            writer.WriteId(component, $"{o.name}.{component.GetType().Name}");
            // The full type name is the key of the fields, next to the optional "id", as in
            // {"Engine.Light": {...}}.
            writer.Json.WritePropertyName(component.GetType().FullName!);
            StoredType.Get(component.GetType()).Write(component, writer);
            writer.Json.WriteEndObject();
        }
        writer.Json.WriteEndArray();
    }

    /// <summary>
    /// Excludes destroyed objects and those marked as never stored. For a scene object, this also
    /// drops its components and children, since Write is not called for it.
    /// </summary>
    static bool IsStored(Object o) => o.Exists() && !o.neverStored;
}
