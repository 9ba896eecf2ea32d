/*
 * Converts property sheets and keyword sets between memory and JSON. Reading takes the kind of
 * each value from the shape of its JSON, and writing takes it from the kind that the sheet holds
 * for the ID. The private generic Read and Write pass each single value on to the format
 * registered for its type, so this code handles only names, kinds and order. Both Read methods add
 * to the object they are given and do not clear it first.
 */
using System.Text.Json;

namespace Engine.Rendering;

/// <summary>
/// Stores the values of a material by name: a number, four numbers for a vector or color, sixteen for a matrix, or the path of a
/// texture. Arrays and buffers are not stored, because they are set by code.
/// </summary>
/// <example><code>{ "_BaseMap": "textures/brick.png", "_BaseColor": [1, 0.5, 0, 1], "_Smoothness": 0.4 }</code></example>
sealed class PropertySheetFormat : ValueFormat<PropertySheet>
{
    public override void Read(ref PropertySheet value, JsonElement json, StoreReader reader)
    {
        // When the owner is not a material, this is null and names are not checked against a
        // shader.
        var material = reader.Owner as Material;
        foreach (JsonProperty property in json.EnumerateObject())
        {
            // An undeclared name is only reported. Its value is still stored below, so it is kept
            // when the sheet is written again.
            int id = Shader.PropertyToID(property.Name);
            // Warn about an undeclared property. Another shader could use it, but a typing error is more likely.
            if (material is not null && !material.HasDeclaration(id))
                reader.ReportSimilarName(
                    typeof(Material),
                    property.Name,
                    material.shader.Properties.Select(declared => declared.Name)
                );
            // JSON carries no kind, so the order of these tests matters. The length test must
            // precede the general array test: 16 elements give a matrix, while any other length,
            // such as 4, is read as a vector. A null counts as a texture, and a number becomes a
            // Float.
            if (property.Value.ValueKind is JsonValueKind.Null)
                value.Set(id, ValueKind.Texture, null);
            else if (property.Value.ValueKind == JsonValueKind.Array && property.Value.GetArrayLength() == 16)
                value.Set(id, ValueKind.Matrix, Read<Matrix4x4>(property, reader));
            else if (property.Value.ValueKind == JsonValueKind.Array)
                value.Set(id, ValueKind.Vector, Read<Vector4>(property, reader));
            else if (property.Value.ValueKind == JsonValueKind.Number)
                value.Set(id, ValueKind.Float, property.Value.GetSingle());
            else
                value.Set(id, ValueKind.Texture, Read<Texture>(property, reader));
        }
    }

    public override void Write(PropertySheet value, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        // Ordinal order by name makes the output independent of the order of the IDs and of the
        // culture.
        foreach (int id in value.Ids.ToArray().OrderBy(Shader.PropertyName, StringComparer.Ordinal))
        {
            string name = Shader.PropertyName(id);
            // There is no default case. An entry that fails its IsSingle guard matches nothing,
            // and since the name is written only inside Write, no name without a value is left in
            // the JSON.
            switch (value.GetKind(id))
            {
                case ValueKind.Texture:
                    Write(name, value.GetTexture(id), writer);
                    break;
                case ValueKind.Int:
                    Write(name, value.Get<int>(id), writer);
                    break;
                case ValueKind.Float when value.IsSingle(id):
                    Write(name, value.Get<float>(id), writer);
                    break;
                case ValueKind.Vector when value.IsSingle(id):
                    Write(name, value.Get<Vector4>(id), writer);
                    break;
                case ValueKind.Matrix when value.IsSingle(id):
                    Write(name, value.Get<Matrix4x4>(id), writer);
                    break;
            }
        }
        writer.Json.WriteEndObject();
    }

    public override void Copy(PropertySheet from, ref PropertySheet to, CopyMap copies) => to.CopyFrom(from);

    /// <summary>
    /// The value starts as default, so the registered format has no earlier value to build on.
    /// </summary>
    static T? Read<T>(JsonProperty property, StoreReader reader)
    {
        T? value = default;
        reader.Read(Get<T>(), ref value!, property.Value, property.Name);
        return value;
    }

    static void Write<T>(string name, T value, StoreWriter writer)
    {
        writer.Json.WritePropertyName(name);
        Get<T>().Write(value, writer);
    }
}

/// <summary>Stores the enabled keywords as a list of names.</summary>
sealed class KeywordSetFormat : ValueFormat<KeywordSet>
{
    public override void Read(ref KeywordSet value, JsonElement json, StoreReader reader)
    {
        // Listed keywords are switched on and none is switched off, so keywords already enabled in
        // the set stay enabled.
        foreach (JsonElement keyword in json.EnumerateArray())
            value[KeywordSet.GetId(keyword.GetString()!)] = true;
    }

    public override void Write(KeywordSet value, StoreWriter writer) =>
        writer.WriteList(value.Names.Order(StringComparer.Ordinal), Get<string>());

    public override void Copy(KeywordSet from, ref KeywordSet to, CopyMap copies) => to.CopyFrom(from);
}
