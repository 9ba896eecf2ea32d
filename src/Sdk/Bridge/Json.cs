using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>JSON as the messages need it.</summary>
static class Json
{
    static readonly JsonSerializerOptions plain = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <summary>For records, whose members are fields.</summary>
    public static JsonSerializerOptions Fields { get; } = new() { IncludeFields = true };

    /// <summary>The value as JSON text, with all letters as they are.</summary>
    public static string Write(JsonNode? value) => value?.ToJsonString(plain) ?? "null";

    /// <summary>The value as plain text: a text without its quotes, a number in decimal, null as nothing.</summary>
    public static string Text(JsonNode? value) =>
        value is null ? ""
        : value.GetValueKind() == JsonValueKind.String ? value.GetValue<string>()
        : Write(value);

    /// <summary>A list, which may come as text within a message.</summary>
    public static JsonArray List(JsonNode? value) =>
        (value is JsonValue text ? JsonNode.Parse(Text(text)) : value?.DeepClone()) as JsonArray ?? [];
}
