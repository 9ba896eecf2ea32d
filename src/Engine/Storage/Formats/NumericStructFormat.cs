using System.Reflection;
using System.Runtime.InteropServices;
using System.Text.Json;

namespace Engine;

/// <summary>Stores a struct that consists only of numbers of one type as a list, such as [1, 0, 2.5] for a position.</summary>
class NumericStructFormat<T, TNumber> : ValueFormat<T>
    where T : unmanaged
    where TNumber : unmanaged
{
    public override void Read(ref T value, JsonElement json, StoreReader reader)
    {
        T result = default;
        Read(GetNumbers(ref result), json, reader);
        value = result;
    }

    /// <summary>Writes all numbers on a single line, unlike other lists.</summary>
    public override void Write(T value, StoreWriter writer) =>
        writer.WriteLine($"[{string.Join(", ", GetNumbers(ref value).ToArray().Select(writer.Serialize))}]");

    protected static void Read(Span<TNumber> numbers, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind != JsonValueKind.Array || json.GetArrayLength() != numbers.Length)
            throw new StoredFormatException(
                $"{StoreReader.Shorten(json.GetRawText())} should be a list of {numbers.Length} numbers: {GetFieldNames()}"
            );
        int i = 0;
        foreach (JsonElement element in json.EnumerateArray())
            Get<TNumber>().Read(ref numbers[i++], element, reader);
    }

    /// <summary>Returns the names of the struct's fields in the order of the numbers, for error messages.</summary>
    protected static string GetFieldNames() =>
        string.Join(", ", typeof(T).GetFields(BindingFlags.Instance | BindingFlags.Public).Select(field => field.Name));

    static Span<TNumber> GetNumbers(ref T value) => MemoryMarshal.Cast<T, TNumber>(new Span<T>(ref value));
}

/// <summary>
/// Stores a rotation as its four components. Three Euler angles in degrees can also be read, because they are easier to write by
/// hand.
/// </summary>
sealed class QuaternionFormat : NumericStructFormat<Quaternion, float>
{
    public override void Read(ref Quaternion value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Array && json.GetArrayLength() == 4)
        {
            base.Read(ref value, json, reader);
            return;
        }
        if (json.ValueKind != JsonValueKind.Array || json.GetArrayLength() != 3)
            throw new StoredFormatException(
                $"{StoreReader.Shorten(json.GetRawText())} should be a list of 3 angles in degrees, or of 4 numbers: {GetFieldNames()}"
            );
        Span<float> degrees = stackalloc float[3];
        Read(degrees, json, reader);
        value = Quaternion.Euler(degrees[0], degrees[1], degrees[2]);
    }
}
