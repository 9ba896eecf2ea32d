using System.Text.Json;

namespace Engine;

/// <summary>An asset as files hold it: its fields under the name of its type, beside them its own name and id where it has one.</summary>
static class AssetRecord
{
    /// <summary>Makes the asset and fills it in; null when its type does not exist.</summary>
    internal static Object? Read(JsonElement json, StoreReader reader)
    {
        if (TypeOf(json, typeof(Object), reader, out JsonElement fields) is not { } type)
            return null;
        var asset = (Object)Activator.CreateInstance(type)!;
        reader.Owner = asset;
        reader.Made?.Invoke(asset);
        if (json.TryGetProperty("name", out JsonElement name))
            asset.name = StoreReader.Text(name);
        if (json.TryGetProperty("id", out JsonElement id))
            reader.Name(id, asset);
        reader.Read(asset, fields);
        (asset as SettingsAsset)?.Loaded();
        return asset;
    }

    /// <summary>The type that a record names, and the fields that stand under the name.</summary>
    internal static Type? TypeOf(JsonElement json, Type kind, StoreReader reader, out JsonElement fields)
    {
        foreach (JsonProperty property in json.EnumerateObject())
        {
            if (property.Name is "id" or "name")
                continue;
            fields = property.Value;
            return StoredTypeNames.Find(property.Name, kind, reader);
        }
        throw new StoredFormException($"a {kind.Name} needs the name of its type");
    }

    internal static void Write(Object asset, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        writer.WriteId(asset, asset.name == "" ? asset.GetType().Name : asset.name);
        if (asset.name != "")
            writer.Json.WriteString("name", asset.name);
        writer.Json.WritePropertyName(asset.GetType().FullName!);
        StoredType.Of(asset.GetType()).Write(asset, writer);
        writer.Json.WriteEndObject();
    }
}
