using System.Text.Json;

namespace Engine;

/// <summary>
/// Reads and writes an asset in a JSON file. The fields are under the name of the asset's type; the asset's own name and ID are
/// next to them.
/// </summary>
static class AssetRecord
{
    /// <summary>Creates the asset and sets its fields. Returns null if its type does not exist.</summary>
    internal static Object? Read(JsonElement json, StoreReader reader)
    {
        if (ReadType(json, typeof(Object), reader, out JsonElement fields) is not { } type)
            return null;
        var asset = (Object)Activator.CreateInstance(type)!;
        reader.Owner = asset;
        reader.OnCreated?.Invoke(asset);
        if (json.TryGetProperty("name", out JsonElement name))
            asset.name = StoreReader.GetString(name);
        if (json.TryGetProperty("id", out JsonElement id))
            reader.RegisterId(id, asset);
        reader.Read(asset, fields);
        (asset as SettingsAsset)?.InvokeOnLoad();
        return asset;
    }

    /// <summary>Returns the type that a JSON object names, and the fields below that name.</summary>
    internal static Type? ReadType(JsonElement json, Type baseType, StoreReader reader, out JsonElement fields)
    {
        foreach (JsonProperty property in json.EnumerateObject())
        {
            if (property.Name is "id" or "name")
                continue;
            fields = property.Value;
            return StoredTypeFinder.Find(property.Name, baseType, reader);
        }
        throw new StoredFormatException($"the {baseType.Name} does not specify the name of its type");
    }

    internal static void Write(Object asset, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        writer.WriteId(asset, asset.name == "" ? asset.GetType().Name : asset.name);
        if (asset.name != "")
            writer.Json.WriteString("name", asset.name);
        writer.Json.WritePropertyName(asset.GetType().FullName!);
        StoredType.Get(asset.GetType()).Write(asset, writer);
        writer.Json.WriteEndObject();
    }
}
