using System.Text.Json;

namespace Engine;

/// <summary>Stores an enum value as its name. Flags are separated by commas. Numbers can also be read.</summary>
sealed class EnumFormat<T> : ValueFormat<T>
    where T : struct, Enum
{
    public override void Read(ref T value, JsonElement json, StoreReader reader) =>
        value = (T)EnumNumberFormat.Parse(typeof(T), json);

    public override void Write(T value, StoreWriter writer) => writer.Json.WriteStringValue(value.ToString());
}

/// <summary>
/// Stores the value of an enum field as its name. Works with the underlying integer, so that enum types do not need separately
/// compiled code.
/// </summary>
sealed class EnumNumberFormat(Type type) : ValueFormat<int>
{
    public override void Read(ref int value, JsonElement json, StoreReader reader) => value = (int)Parse(type, json);

    public override void Write(int value, StoreWriter writer) =>
        writer.Json.WriteStringValue(Enum.ToObject(type, value).ToString());

    internal static object Parse(Type type, JsonElement json)
    {
        string text = json.ValueKind == JsonValueKind.String ? json.GetString()! : json.GetRawText();
        return Enum.TryParse(type, text, out object? value)
            ? value
            : throw new StoredFormatException($"\"{text}\" is not a valid {type.Name}");
    }
}
