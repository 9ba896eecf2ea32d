using System.Text.Json;

namespace Engine;

/// <summary>Several values of one type. An element that cannot be read is reported and has its default.</summary>
abstract class SeveralFormat<TAll, T> : ValueFormat<TAll?>
    where TAll : class, IEnumerable<T>
{
    static readonly ValueFormat<T> element = Of<T>();

    internal override void Read(ref TAll? value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Null)
        {
            value = null;
            return;
        }
        var read = new T[json.GetArrayLength()];
        int i = 0;
        foreach (var item in json.EnumerateArray())
        {
            reader.Read(element, ref read[i], item, i);
            i++;
        }
        value = From(read);
    }

    internal override void Write(TAll? value, StoreWriter writer)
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

    internal override void Copy(TAll? from, ref TAll? to, CopiedObjects copies)
    {
        if (from is null)
        {
            to = null;
            return;
        }
        T[] copied = [.. from];
        for (int i = 0; i < copied.Length; i++)
        {
            var item = copied[i];
            copied[i] = default!;
            element.Copy(item, ref copied[i], copies);
        }
        to = From(copied);
    }

    protected abstract TAll From(T[] values);
}

sealed class ArrayFormat<T> : SeveralFormat<T[], T>
{
    protected override T[] From(T[] values) => values;
}

sealed class ListFormat<T> : SeveralFormat<List<T>, T>
{
    protected override List<T> From(T[] values) => [.. values];
}

sealed class SetFormat<T> : SeveralFormat<HashSet<T>, T>
{
    protected override HashSet<T> From(T[] values) => [.. values];
}
