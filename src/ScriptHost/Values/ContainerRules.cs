using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Provides the empty container for a type. Empty containers are passed to scripts as None, so None in a returned value is
/// converted back to an empty container.
/// </summary>
interface IContainerRules<T>
{
    T Empty { get; }
}

/// <summary>
/// Converts arrays to lists, and lists and tuples to arrays. Arguments are only checked for their type before a call, because
/// they can be long. An empty array is passed to scripts as None, unless it is the return value of a method or property. None as
/// an argument is null, which some methods distinguish from an empty array.
/// </summary>
sealed class ArrayRules<T> : PyConverter<T[]?>, IContainerRules<T[]?>
{
    public T[] Empty => [];

    public override bool Fits(BorrowedRef value, bool exact) =>
        value == Known.None || (PySequence.Is(value) && (!exact || Sequences.Fit<T>(value)));

    public override T[]? Read(BorrowedRef value)
    {
        if (value == Known.None)
            return null;
        if (!PySequence.Is(value))
            throw new PyMisfit(value, "list or tuple");
        var items = new T[PySequence.Count(value)];
        for (int i = 0; i < items.Length; i++)
            items[i] = TypeTraits<T>.AsInside(PySequence.Item(value, i));
        return items;
    }

    public override NewRef Write(T[]? value) => value is null or [] ? ToPython.None : Sequences.Write(value);
}

/// <summary>
/// Converts lists, sets, queues and other collections. An empty collection is passed to scripts as None, and None is converted to
/// an empty collection.
/// </summary>
sealed class ListRules<TList, T> : PyConverter<TList?>, IContainerRules<TList?>
    where TList : class, IEnumerable<T>
{
    public TList Empty => Of([]);

    public override bool Fits(BorrowedRef value, bool exact) =>
        value == Known.None || (PySequence.Is(value) && Sequences.Fit<T>(value));

    public override TList Read(BorrowedRef value)
    {
        if (value == Known.None)
            return Empty;
        if (!PySequence.Is(value))
            throw new PyMisfit(value, "list or tuple");
        nint count = PySequence.Count(value);
        var items = new List<T>((int)count);
        for (nint i = 0; i < count; i++)
            items.Add(TypeTraits<T>.AsInside(PySequence.Item(value, i)));
        return Of(items);
    }

    static TList Of(List<T> items) => items as TList ?? (TList)Activator.CreateInstance(typeof(TList), items)!;

    public override NewRef Write(TList? value) => value is null || !value.Any() ? ToPython.None : Sequences.Write(value);
}

/// <summary>
/// Converts dictionaries. An empty dictionary is passed to scripts as None, and None is converted to an empty dictionary.
/// </summary>
sealed class DictionaryRules<TDictionary, TKey, TValue> : PyConverter<TDictionary?>, IContainerRules<TDictionary?>
    where TDictionary : class, IEnumerable<KeyValuePair<TKey, TValue>>
    where TKey : notnull
{
    public TDictionary Empty => Unsafe.As<TDictionary>(new Dictionary<TKey, TValue>());

    public override bool Fits(BorrowedRef value, bool exact)
    {
        if (value == Known.None)
            return true;
        if (!Kinds.Is(value, TypeFlags.DictSubclass))
            return false;
        foreach (var (key, item) in new PyEntries(value))
            if (!TypeTraits<TKey>.CheckInside(key) || !TypeTraits<TValue>.CheckInside(item))
                return false;
        return true;
    }

    public override TDictionary Read(BorrowedRef value)
    {
        if (value == Known.None)
            return Empty;
        if (!Kinds.Is(value, TypeFlags.DictSubclass))
            throw new PyMisfit(value, "dict");
        var entries = new Dictionary<TKey, TValue>((int)CPython.PyDict_Size(value));
        foreach (var (key, item) in new PyEntries(value))
            entries[TypeTraits<TKey>.As(key)] = TypeTraits<TValue>.AsInside(item);
        return Unsafe.As<TDictionary>(entries);
    }

    public override NewRef Write(TDictionary? value) =>
        value is null || !value.Any()
            ? ToPython.None
            : ToPython.Dictionary(value, TypeTraits<TKey>.From, TypeTraits<TValue>.From);
}

/// <summary>Helper methods for arrays and lists.</summary>
public static class Sequences
{
    /// <summary>Returns whether all items of a list or tuple can be converted to the given type.</summary>
    internal static bool Fit<T>(BorrowedRef sequence)
    {
        nint count = PySequence.Count(sequence);
        for (nint i = 0; i < count; i++)
            if (!TypeTraits<T>.CheckInside(PySequence.Item(sequence, i)))
                return false;
        return true;
    }

    /// <summary>Returns the list. Throws an exception if it contains None.</summary>
    public static TList Full<TList>(TList items)
        where TList : System.Collections.IEnumerable
    {
        foreach (object? item in items)
            if (item is null)
                throw new PyMisfit(Known.None, (typeof(TList).GetElementType() ?? typeof(TList).GetGenericArguments()[0]).Name);
        return items;
    }

    /// <summary>Creates a Python list. Returns None if the items are null.</summary>
    public static NewRef Write<T>(IEnumerable<T>? items)
    {
        if (items is null)
            return ToPython.None;
        var list = PyValue.List();
        try
        {
            foreach (T item in items)
                list.Add(PyValue.Of(TypeTraits<T>.From(item)));
            return list.Take();
        }
        catch
        {
            list.Take().Dispose();
            throw;
        }
    }
}
