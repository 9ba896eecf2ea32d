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
        : value is JsonValue jsonValue && jsonValue.TryGetValue(out long number) ? number
        : long.Parse(Json.ToText(value), CultureInfo.InvariantCulture);

    public static double GetDouble(JsonNode data, string key) =>
        data[key] is { } value ? double.Parse(Json.ToText(value), CultureInfo.InvariantCulture) : 0;

    public static string GetString(JsonNode data, string key) => Json.ToText(data[key]);

    /// <summary>Converts a Unix time in seconds or milliseconds to a date.</summary>
    internal static DateTime ToDateTime(long unixTime)
    {
        const long MaxSeconds = 100_000_000_000;
        long maxMilliseconds = DateTimeOffset.MaxValue.ToUnixTimeMilliseconds();
        return DateTimeOffset
            .FromUnixTimeMilliseconds(Math.Clamp(unixTime < MaxSeconds ? unixTime * 1000 : unixTime, 0, maxMilliseconds))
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
            JsonValueKind.Number => ParseNumber(Json.Serialize(value)),
            _ => value,
        };

    static object ParseNumber(string text)
    {
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int intValue))
            return intValue;
        if (long.TryParse(text, CultureInfo.InvariantCulture, out long longValue))
            return longValue;
        return double.Parse(text, CultureInfo.InvariantCulture);
    }
}
