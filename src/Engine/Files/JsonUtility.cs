using System.Collections;
using System.Reflection;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Serialization;
using System.Text.Json.Serialization.Metadata;

namespace Engine;

/// <summary>
/// Converts records to JSON and back, for files and servers that depend on the exact form of the JSON. A record needs a
/// constructor without parameters and can implement <see cref="IJsonOnSerializing"/> and
/// <see cref="IJsonOnDeserialized"/>.
/// </summary>
/// <remarks>
/// The JSON contains the public fields in declaration order, those of a base class first, without whitespace unless requested.
/// Enums are written as numbers, and null strings and lists as empty ones. Delegates, collections other than arrays and lists,
/// read-only fields and fields marked [NonSerialized] are excluded; a JsonNode is written unchanged. When reading, unknown keys
/// are ignored. Missing keys keep the default values of the record, and so do nulls for strings, lists and nested records.
/// </remarks>
public static class JsonUtility
{
    static readonly JsonSerializerOptions options = new()
    {
        IncludeFields = true,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
        TypeInfoResolver = new DefaultJsonTypeInfoResolver { Modifiers = { SelectRecordFields } },
        Converters = { new StringConverter() },
    };
    static readonly JsonSerializerOptions indentedOptions = new(options) { WriteIndented = true };

    public static string ToJson(object record, bool indented = false) =>
        JsonSerializer.Serialize(record, record.GetType(), indented ? indentedOptions : options);

    /// <summary>
    /// Parses a record. Throws a <see cref="JsonException"/> with the position and cause of the error if the JSON is invalid.
    /// </summary>
    public static T FromJson<T>(string json) => (T)FromJson(json, typeof(T));

    /// <inheritdoc cref="FromJson{T}(string)"/>
    public static T FromJson<T>(ReadOnlySpan<byte> utf8) =>
        (T)(JsonSerializer.Deserialize(utf8, typeof(T), options) ?? throw IsNull());

    public static object FromJson(string json, Type type) => JsonSerializer.Deserialize(json, type, options) ?? throw IsNull();

    static JsonException IsNull() => new("The JSON contains null instead of a record.");

    static void SelectRecordFields(JsonTypeInfo type)
    {
        if (type.Kind != JsonTypeInfoKind.Object)
            return;
        var properties = type
            .Properties.Where(p => p.AttributeProvider is FieldInfo field && IsStored(field))
            .OrderBy(p => GetInheritanceDepth(GetField(p).DeclaringType!))
            .ThenBy(p => GetField(p).MetadataToken)
            .ToList();
        type.Properties.Clear();
        foreach (var property in properties)
        {
            KeepDefaults(property);
            type.Properties.Add(property);
        }
    }

    static FieldInfo GetField(JsonPropertyInfo property) => (FieldInfo)property.AttributeProvider!;

    static int GetInheritanceDepth(Type type) => type.BaseType is null ? 0 : GetInheritanceDepth(type.BaseType) + 1;

    static bool IsStored(FieldInfo field) =>
        !field.IsInitOnly
        && !field.IsDefined(typeof(NonSerializedAttribute), inherit: false)
        && !typeof(Delegate).IsAssignableFrom(field.FieldType)
        && (
            field.FieldType == typeof(string) || !typeof(IEnumerable).IsAssignableFrom(field.FieldType) || IsList(field.FieldType)
        );

    static bool IsList(Type type) => type.IsArray || type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>);

    static void KeepDefaults(JsonPropertyInfo property)
    {
        if (property.PropertyType.IsValueType)
            return;
        if (IsList(property.PropertyType))
        {
            var get = property.Get!;
            object empty = property.PropertyType.IsArray
                ? Array.CreateInstance(property.PropertyType.GetElementType()!, 0)
                : Activator.CreateInstance(property.PropertyType)!;
            property.Get = record => get(record) ?? empty;
        }
        var set = property.Set!;
        property.Set = (record, value) =>
        {
            if (value is not null)
                set(record, value);
        };
    }

    /// <summary>Writes null strings as empty ones, because other programs that read the JSON do not accept null.</summary>
    sealed class StringConverter : JsonConverter<string>
    {
        public override bool HandleNull => true;

        public override string? Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => reader.GetString();

        public override void Write(Utf8JsonWriter writer, string? value, JsonSerializerOptions options) =>
            writer.WriteStringValue(value ?? "");
    }
}
