/*
 * Pairs each basic type with the format that reads and writes it as JSON. Scalars, strings and
 * byte arrays use a SimpleFormat, which wraps a read and a write delegate; structs made of numbers
 * share a generic format, and two types have a format class of their own. Floating-point numbers
 * pass through helpers, because JSON numbers cannot express every value.
 */
using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>The storage formats of numbers, strings and mathematical types.</summary>
static class BasicFormats
{
    /// <summary>
    /// The type of an entry made by CreateSimple is the return type of its read delegate. The cast
    /// in the float entry therefore decides that it is registered for float, not double.
    /// </summary>
    internal static KeyValuePair<Type, ValueFormat?>[] All { get; } =
    [
        CreateSimple(json => json.GetBoolean(), (writer, value) => writer.WriteBooleanValue(value)),
        CreateSimple(json => json.GetByte(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetSByte(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetInt16(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetUInt16(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetInt32(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetUInt32(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetInt64(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => json.GetUInt64(), (writer, value) => writer.WriteNumberValue(value)),
        CreateSimple(json => (float)ReadDouble(json), (writer, value) => WriteFloat(writer, value)),
        CreateSimple(ReadDouble, WriteDouble),
        CreateSimple(json => json.GetString(), (writer, value) => writer.WriteStringValue(value)),
        CreateSimple(json => json.GetBytesFromBase64(), (writer, value) => writer.WriteBase64StringValue(value)),
        CreateNumeric<Vector2, float>(),
        CreateNumeric<Vector3, float>(),
        CreateNumeric<Vector4, float>(),
        CreateNumeric<Vector2Int, int>(),
        CreateNumeric<Vector3Int, int>(),
        CreateNumeric<Color, float>(),
        CreateNumeric<Rect, float>(),
        CreateNumeric<RectInt, int>(),
        CreateNumeric<Bounds, float>(),
        CreateNumeric<Matrix4x4, float>(),
        CreateNumeric<Keyframe, float>(),
        CreateNumeric<FloatRange, float>(),
        CreateNumeric<GradientKey, float>(),
        new(typeof(Quaternion), new QuaternionFormat()),
        new(typeof(LayerMask), new LayerMaskFormat()),
    ];

    static KeyValuePair<Type, ValueFormat?> CreateSimple<T>(Func<JsonElement, T> read, Action<Utf8JsonWriter, T> write) =>
        new(typeof(T), new SimpleFormat<T>(read, write));

    /// <summary>
    /// No argument reveals the types, so the caller names both the struct and the type of its
    /// numbers.
    /// </summary>
    static KeyValuePair<Type, ValueFormat?> CreateNumeric<T, TNumber>()
        where T : unmanaged
        where TNumber : unmanaged => new(typeof(T), new NumericStructFormat<T, TNumber>());

    /// <summary>Reads a number. JSON does not support infinities and NaN, so they are stored as strings.</summary>
    static double ReadDouble(JsonElement json) =>
        json.ValueKind == JsonValueKind.String ? double.Parse(json.GetString()!, CultureInfo.InvariantCulture) : json.GetDouble();

    /// <summary>
    /// WriteNumberValue throws for infinities and NaN. Their invariant text, such as "NaN" or
    /// "-Infinity", is what ReadDouble parses.
    /// </summary>
    static void WriteDouble(Utf8JsonWriter writer, double value)
    {
        if (double.IsFinite(value))
            writer.WriteNumberValue(value);
        else
            writer.WriteStringValue(value.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>
    /// Finite values are not widened to double, which would store 0.1f as 0.10000000149011612
    /// instead of 0.1. Infinities and NaN survive the widening, so WriteDouble can handle them.
    /// </summary>
    static void WriteFloat(Utf8JsonWriter writer, float value)
    {
        if (float.IsFinite(value))
            writer.WriteNumberValue(value);
        else
            WriteDouble(writer, value);
    }

    sealed class SimpleFormat<T>(Func<JsonElement, T> read, Action<Utf8JsonWriter, T> write) : ValueFormat<T>
    {
        /// <summary>
        /// Replaces the whole value. If the delegate throws, for example because a number is out of
        /// range, the previous value remains.
        /// </summary>
        public override void Read(ref T value, JsonElement json, StoreReader reader) => value = read(json);

        public override void Write(T value, StoreWriter writer) => write(writer.Json, value);
    }
}
