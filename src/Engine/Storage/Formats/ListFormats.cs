/*
 * Converts arrays, lists and hash sets to and from JSON lists, and copies them element by element.
 * The base class handles null and reads the elements into a plain array, which Create turns into
 * the collection. Copying goes through CreateCopy, where each subclass duplicates its collection
 * and lets CopyElements replace the contents.
 */
using System.Runtime.InteropServices;
using System.Text.Json;

namespace Engine;

/// <summary>
/// The base class for the formats of collections. If an element cannot be read, the error is logged and the element gets its
/// default value.
/// </summary>
abstract class CollectionFormat<TCollection, T> : ValueFormat<TCollection?>
    where TCollection : class, IEnumerable<T>
{
    static readonly ValueFormat<T> elementFormat = Get<T>();

    public override void Read(ref TCollection? value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Null)
        {
            value = null;
            return;
        }
        var elements = new T[json.GetArrayLength()];
        // The reader logs an element's error and returns normally, so a failed element keeps what
        // is filled in here. For a struct with stored fields, that is the result of its
        // parameterless constructor.
        Array.Fill(elements, elementFormat.Initial);
        int i = 0;
        foreach (JsonElement item in json.EnumerateArray())
        {
            reader.Read(elementFormat, ref elements[i], item, i);
            i++;
        }
        value = Create(elements);
    }

    public override void Write(TCollection? value, StoreWriter writer)
    {
        if (value is null)
        {
            writer.Json.WriteNullValue();
            return;
        }
        if (typeof(T).IsPrimitive)
            writer.WriteLine($"[{string.Join(", ", value.Select(writer.Serialize))}]");
        else
            writer.WriteList(value, elementFormat);
    }

    public override void Copy(TCollection? from, ref TCollection? to, CopyMap copies) =>
        to = from is null ? null : CreateCopy(from, copies);

    protected abstract TCollection Create(T[] elements);

    protected abstract TCollection CreateCopy(TCollection original, CopyMap copies);

    /// <summary>Replaces each element with a copy. The elements must still be those of the original collection.</summary>
    protected static void CopyElements(Span<T> elements, CopyMap copies)
    {
        foreach (ref var element in elements)
        {
            var original = element;
            // RecordFormat.Copy reuses a target of the same type. Without this reset, the target
            // would be the original record, and both collections would share it.
            element = default!;
            elementFormat.Copy(original, ref element, copies);
        }
    }
}

sealed class ArrayFormat<T> : CollectionFormat<T[], T>
{
    protected override T[] Create(T[] elements) => elements;

    protected override T[] CreateCopy(T[] original, CopyMap copies)
    {
        var copy = (T[])original.Clone();
        CopyElements(copy, copies);
        return copy;
    }
}

sealed class ListFormat<T> : CollectionFormat<List<T>, T>
{
    protected override List<T> Create(T[] elements) => [.. elements];

    protected override List<T> CreateCopy(List<T> original, CopyMap copies)
    {
        var copy = new List<T>(original);
        // The span refers to the list's own storage, so the list must not change its size
        // meanwhile.
        CopyElements(CollectionsMarshal.AsSpan(copy), copies);
        return copy;
    }
}

sealed class SetFormat<T> : CollectionFormat<HashSet<T>, T>
{
    protected override HashSet<T> Create(T[] elements) => [.. elements];

    protected override HashSet<T> CreateCopy(HashSet<T> original, CopyMap copies)
    {
        // The position of an element in a set depends on its hash code, so the copies are made in
        // an array and hashed anew.
        T[] elements = [.. original];
        CopyElements(elements, copies);
        return [.. elements];
    }
}
