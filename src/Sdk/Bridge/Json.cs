using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>Helper methods for the JSON data of messages.</summary>
static class Json
{
    static readonly JsonSerializerOptions writeOptions = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <summary>Gets the options for classes that store their data in fields.</summary>
    public static JsonSerializerOptions FieldOptions { get; } = new() { IncludeFields = true };

    /// <summary>Returns the JSON text of a value. Non-ASCII characters are not escaped.</summary>
    public static string Serialize(JsonNode? value) => value?.ToJsonString(writeOptions) ?? "null";

    /// <summary>Returns a value as plain text: a string without quotes, a number in decimal, null as an empty string.</summary>
    public static string ToText(JsonNode? value) =>
        value is null ? ""
        : value.GetValueKind() == JsonValueKind.String ? value.GetValue<string>()
        : Serialize(value);

    /// <summary>
    /// Returns a copy of an array, which a message may contain as JSON text. Returns an empty array for other values.
    /// </summary>
    public static JsonArray ToArray(JsonNode? value) =>
        (value is JsonValue text ? JsonNode.Parse(ToText(text)) : value?.DeepClone()) as JsonArray ?? [];
}
