using System.Text.Json;

namespace Engine;

/// <summary>
/// Stores a set of layers as a list of their names. {"except": [...]} can be read, too. A number is used for sets with unnamed
/// layers, and -1 for all layers.
/// </summary>
sealed class LayerMaskFormat : ValueFormat<LayerMask>
{
    public override void Read(ref LayerMask value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Number)
        {
            value = json.GetInt32();
            return;
        }
        value = json.ValueKind == JsonValueKind.Object ? ~ReadMask(json.GetProperty("except")) : ReadMask(json);
    }

    static int ReadMask(JsonElement names)
    {
        int mask = 0;
        foreach (JsonElement name in names.EnumerateArray())
            mask |= 1 << LayerFormat.GetLayer(name.GetString()!);
        return mask;
    }

    public override void Write(LayerMask value, StoreWriter writer)
    {
        var layers = Enumerable.Range(0, 32).Where(value.Contains).ToList();
        if (value == LayerMask.All || layers.Any(layer => LayerMask.LayerToName(layer) == ""))
        {
            writer.Json.WriteNumberValue(value);
            return;
        }
        writer.Json.WriteStartArray();
        foreach (int layer in layers)
            writer.Json.WriteStringValue(LayerMask.LayerToName(layer));
        writer.Json.WriteEndArray();
    }
}

/// <summary>Stores a layer as its name, or as its number if it has no name.</summary>
static class LayerFormat
{
    internal static int Read(JsonElement json) =>
        json.ValueKind == JsonValueKind.String ? GetLayer(json.GetString()!) : json.GetInt32();

    internal static int GetLayer(string name) =>
        LayerMask.NameToLayer(name) is >= 0 and var layer
            ? layer
            : throw new StoredFormatException($"there is no layer \"{name}\"");

    internal static void Write(int layer, Utf8JsonWriter json)
    {
        if (LayerMask.LayerToName(layer) is { Length: > 0 } name)
            json.WriteStringValue(name);
        else
            json.WriteNumberValue(layer);
    }
}
