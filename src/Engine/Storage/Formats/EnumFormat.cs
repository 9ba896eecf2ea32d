using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>An enumeration by the names of its members, flags with commas between them, or by its number.</summary>
sealed class EnumFormat<T> : ValueFormat<T>
    where T : struct, Enum
{
    public override void Read(ref T value, JsonElement json, StoreReader reader)
    {
        string text =
            json.ValueKind == JsonValueKind.Number ? json.GetInt64().ToString(CultureInfo.InvariantCulture) : json.GetString()!;
        value = Enum.TryParse(text, out T read) ? read : throw new StoredFormException($"\"{text}\" is no {typeof(T).Name}");
    }

    public override void Write(T value, StoreWriter writer) => writer.Json.WriteStringValue(value.ToString());
}
