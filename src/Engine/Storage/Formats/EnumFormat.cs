using System.Text.Json;

namespace Engine;

/// <summary>An enumeration by the names of its members, flags with commas between them, or by its number.</summary>
sealed class EnumFormat<T> : ValueFormat<T>
    where T : struct, Enum
{
    public override void Read(ref T value, JsonElement json, StoreReader reader) =>
        value = (T)EnumNumberFormat.Parse(typeof(T), json);

    public override void Write(T value, StoreWriter writer) => writer.Json.WriteStringValue(value.ToString());
}

/// <summary>The same for a field, by the number that lies there, so that not every enumeration needs code of its own.</summary>
sealed class EnumNumberFormat(Type type) : ValueFormat<int>
{
    public override void Read(ref int value, JsonElement json, StoreReader reader) => value = (int)Parse(type, json);

    public override void Write(int value, StoreWriter writer) =>
        writer.Json.WriteStringValue(Enum.ToObject(type, value).ToString());

    internal static object Parse(Type type, JsonElement json)
    {
        string text = json.ValueKind == JsonValueKind.String ? json.GetString()! : json.GetRawText();
        return Enum.TryParse(type, text, out object? read)
            ? read
            : throw new StoredFormException($"\"{text}\" is no {type.Name}");
    }
}
