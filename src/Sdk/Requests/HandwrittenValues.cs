using System.Globalization;
using System.Numerics;
using System.Text.Json;
using System.Text.Json.Serialization;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// Reads the values of records that come from files which are written by hand or out of a table. There a level stands with quotes or
/// without, a date in milliseconds, a switch as 1, and nothing as null. One such value must not cost the whole list, nor must an entry
/// that cannot be read at all.
/// </summary>
static class HandwrittenValues
{
    public static JsonSerializerOptions Options { get; } =
        new()
        {
            IncludeFields = true,
            ReadCommentHandling = JsonCommentHandling.Skip,
            AllowTrailingCommas = true,
            Converters =
            {
                new TextConverter(),
                new SwitchConverter(),
                new NumberConverter<int>(),
                new NumberConverter<long>(),
                new NumberConverter<float>(),
                new NumberConverter<double>(),
                new ListConverters(),
            },
        };

    /// <summary>A text as it is, anything else as it stands in the file.</summary>
    static string Text(ref Utf8JsonReader reader)
    {
        if (reader.TokenType == JsonTokenType.String)
            return reader.GetString()!;
        using var value = JsonDocument.ParseValue(ref reader);
        return value.RootElement.GetRawText();
    }

    static decimal Number(ref Utf8JsonReader reader) =>
        reader.TokenType == JsonTokenType.Null || Text(ref reader) is not { Length: > 0 } text ? 0
        : decimal.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out decimal number) ? number
        : throw new JsonException();

    sealed class TextConverter : JsonConverter<string>
    {
        public override string Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => Text(ref reader);

        public override void Write(Utf8JsonWriter writer, string value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    sealed class SwitchConverter : JsonConverter<bool>
    {
        public override bool Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            reader.TokenType == JsonTokenType.String && bool.TryParse(reader.GetString(), out bool value) ? value
            : reader.TokenType is JsonTokenType.True or JsonTokenType.False ? reader.GetBoolean()
            : Number(ref reader) != 0;

        public override void Write(Utf8JsonWriter writer, bool value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    sealed class NumberConverter<T> : JsonConverter<T>
        where T : struct, INumber<T>
    {
        public override T Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            T.CreateSaturating(Number(ref reader));

        public override void Write(Utf8JsonWriter writer, T value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }

    /// <summary>For lists of records.</summary>
    sealed class ListConverters : JsonConverterFactory
    {
        public override bool CanConvert(Type type) =>
            type.IsGenericType
            && type.GetGenericTypeDefinition() == typeof(List<>)
            && type.GenericTypeArguments[0] is { IsClass: true } record
            && record != typeof(string);

        public override JsonConverter CreateConverter(Type type, JsonSerializerOptions options) =>
            (JsonConverter)Activator.CreateInstance(typeof(ListConverter<>).MakeGenericType(type.GenericTypeArguments))!;
    }

    /// <summary>An entry that cannot be read is left out.</summary>
    sealed class ListConverter<T> : JsonConverter<List<T?>>
        where T : class
    {
        public override List<T?> Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            if (reader.TokenType != JsonTokenType.StartArray)
                throw new JsonException();
            using var list = JsonDocument.ParseValue(ref reader);
            var read = new List<T?>();
            foreach (JsonElement entry in list.RootElement.EnumerateArray())
            {
                try
                {
                    read.Add(entry.Deserialize<T>(options));
                }
                catch (JsonException fault)
                {
                    LogUtils.W($"{entry} is left out: {fault.Message}");
                }
            }
            return read;
        }

        public override void Write(Utf8JsonWriter writer, List<T?> value, JsonSerializerOptions options) =>
            throw new NotSupportedException();
    }
}
