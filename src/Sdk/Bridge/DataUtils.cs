using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// Reads the members of a message. A number may be stored as a string. Missing and null members are read as 0 or as an empty
/// string.
/// </summary>
public static class DataUtils
{
    public static int GetInt(JsonNode data, string key) => checked((int)GetLong(data, key));

    public static long GetLong(JsonNode data, string key) =>
        data[key] is not { } value ? 0
        : value is JsonValue plain && plain.TryGetValue(out long number) ? number
        : long.Parse(Json.Text(value), CultureInfo.InvariantCulture);

    public static double GetDouble(JsonNode data, string key) =>
        data[key] is { } value ? double.Parse(Json.Text(value), CultureInfo.InvariantCulture) : 0;

    public static string GetString(JsonNode data, string key) => Json.Text(data[key]);

    /// <summary>Converts a Unix time in seconds or milliseconds to a date.</summary>
    internal static DateTime Time(long given)
    {
        const long LastSecond = 100_000_000_000;
        long most = DateTimeOffset.MaxValue.ToUnixTimeMilliseconds();
        return DateTimeOffset
            .FromUnixTimeMilliseconds(Math.Clamp(given < LastSecond ? given * 1000 : given, 0, most))
            .UtcDateTime;
    }

    public static JsonNode? GetData(JsonNode data, string key) => data[key];

    /// <summary>
    /// Returns a simple value as string, int, long, double or bool, and an object or array as a <see cref="JsonNode"/>. Returns
    /// null if the member is missing.
    /// </summary>
    public static object? GetObject(JsonNode data, string key) => data[key] is { } value ? Unwrap(value) : null;

    internal static object Unwrap(JsonNode value) =>
        value.GetValueKind() switch
        {
            JsonValueKind.String => value.GetValue<string>(),
            JsonValueKind.True => true,
            JsonValueKind.False => false,
            JsonValueKind.Number => Number(Json.Write(value)),
            _ => value,
        };

    static object Number(string text)
    {
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int small))
            return small;
        if (long.TryParse(text, CultureInfo.InvariantCulture, out long large))
            return large;
        return double.Parse(text, CultureInfo.InvariantCulture);
    }
}
