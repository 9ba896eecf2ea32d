using System.Globalization;
using System.Numerics;
using System.Text.Json;
using System.Text.Json.Serialization;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// Reads JSON data that was written by hand or exported from a table. The type of a value may differ from its field: numbers
/// can be strings, Booleans can be numbers or strings, and null is read as 0 or false. Numbers outside the range of the field
/// are limited to that range. Objects in lists that cannot be read are skipped.
/// </summary>
static class LenientJson
{
    public static JsonSerializerOptions Options { get; } =
        new()
        {
            IncludeFields = true,
            ReadCommentHandling = JsonCommentHandling.Skip,
            AllowTrailingCommas = true,
            Converters =
            {
                new StringConverter(),
                new BooleanConverter(),
                new NumberConverter<int>(),
                new NumberConverter<long>(),
                new NumberConverter<float>(),
                new NumberConverter<double>(),
                new ListConverterFactory(),
            },
        };

    /// <summary>Returns a string as it is, and any other value as JSON text.</summary>
    static string ReadText(ref Utf8JsonReader reader)
    {
        if (reader.TokenType == JsonTokenType.String)
            return reader.GetString()!;
        using var value = JsonDocument.ParseValue(ref reader);
        return value.RootElement.GetRawText();
    }

    static decimal ReadNumber(ref Utf8JsonReader reader) =>
        reader.TokenType == JsonTokenType.Null || ReadText(ref reader) is not { Length: > 0 } text ? 0
        : decimal.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out decimal number) ? number
        : throw new JsonException();

    sealed class StringConverter : JsonConverter<string>
    {
        public override string Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => ReadText(ref reader);

        public override void Write(Utf8JsonWriter writer, string value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    sealed class BooleanConverter : JsonConverter<bool>
    {
        public override bool Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            reader.TokenType == JsonTokenType.String && bool.TryParse(reader.GetString(), out bool value) ? value
            : reader.TokenType is JsonTokenType.True or JsonTokenType.False ? reader.GetBoolean()
            : ReadNumber(ref reader) != 0;

        public override void Write(Utf8JsonWriter writer, bool value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    sealed class NumberConverter<T> : JsonConverter<T>
        where T : struct, INumber<T>
    {
        public override T Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            T.CreateSaturating(ReadNumber(ref reader));

        public override void Write(Utf8JsonWriter writer, T value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    /// <summary>Creates the converters for lists of objects.</summary>
    sealed class ListConverterFactory : JsonConverterFactory
    {
        public override bool CanConvert(Type type) =>
            type.IsGenericType
            && type.GetGenericTypeDefinition() == typeof(List<>)
            && type.GenericTypeArguments[0] is { IsClass: true } elementType
            && elementType != typeof(string);

        public override JsonConverter CreateConverter(Type type, JsonSerializerOptions options) =>
            (JsonConverter)Activator.CreateInstance(typeof(ListConverter<>).MakeGenericType(type.GenericTypeArguments))!;
    }

    /// <summary>Reads a list and skips entries that cannot be read.</summary>
    sealed class ListConverter<T> : JsonConverter<List<T?>>
        where T : class
    {
        public override List<T?> Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            if (reader.TokenType != JsonTokenType.StartArray)
                throw new JsonException();
            using var document = JsonDocument.ParseValue(ref reader);
            var result = new List<T?>();
            foreach (JsonElement entry in document.RootElement.EnumerateArray())
            {
                try
                {
                    result.Add(entry.Deserialize<T>(options));
                }
                catch (JsonException exception)
                {
                    LogUtils.W($"Skipped the list entry {entry}: {exception.Message}");
                }
            }
            return result;
        }

        public override void Write(Utf8JsonWriter writer, List<T?> value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }
}
