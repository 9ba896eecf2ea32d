using System.Runtime.InteropServices;
using System.Text.Json;

namespace Engine;

/// <summary>
/// The base class for the formats of collections. If an element cannot be read, the error is logged and the element gets its
/// default value.
/// </summary>
abstract class SeveralFormat<TAll, T> : ValueFormat<TAll?>
    where TAll : class, IEnumerable<T>
{
    static readonly ValueFormat<T> element = Of<T>();

    public override void Read(ref TAll? value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Null)
        {
            value = null;
            return;
        }
        var read = new T[json.GetArrayLength()];
        Array.Fill(read, element.Initial);
        int i = 0;
        foreach (JsonElement item in json.EnumerateArray())
        {
            reader.Read(element, ref read[i], item, i);
            i++;
        }
        value = From(read);
    }

    public override void Write(TAll? value, StoreWriter writer)
    {
        if (value is null)
        {
            writer.Json.WriteNullValue();
            return;
        }
        if (typeof(T).IsPrimitive)
            writer.WriteLine($"[{string.Join(", ", value.Select(writer.TextOf))}]");
        else
            writer.WriteList(value, element);
    }

    public override void Copy(TAll? from, ref TAll? to, CopiedObjects copies) => to = from is null ? null : CopyOf(from, copies);

    protected abstract TAll From(T[] values);

    protected abstract TAll CopyOf(TAll all, CopiedObjects copies);

    /// <summary>Replaces each element with a copy. The elements must still be those of the original collection.</summary>
    protected static void CopyEach(Span<T> items, CopiedObjects copies)
    {
        foreach (ref var item in items)
        {
            var original = item;
            item = default!;
            element.Copy(original, ref item, copies);
        }
    }
}

sealed class ArrayFormat<T> : SeveralFormat<T[], T>
{
    protected override T[] From(T[] values) => values;

    protected override T[] CopyOf(T[] all, CopiedObjects copies)
    {
        var copy = (T[])all.Clone();
        CopyEach(copy, copies);
        return copy;
    }
}

sealed class ListFormat<T> : SeveralFormat<List<T>, T>
{
    protected override List<T> From(T[] values) => [.. values];

    protected override List<T> CopyOf(List<T> all, CopiedObjects copies)
    {
        var copy = new List<T>(all);
        CopyEach(CollectionsMarshal.AsSpan(copy), copies);
        return copy;
    }
}

sealed class SetFormat<T> : SeveralFormat<HashSet<T>, T>
{
    protected override HashSet<T> From(T[] values) => [.. values];

    protected override HashSet<T> CopyOf(HashSet<T> all, CopiedObjects copies)
    {
        T[] items = [.. all];
        CopyEach(items, copies);
        return [.. items];
    }
}
