using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Provides the empty container for a type. Empty containers are passed to scripts as None, so None in a returned value is
/// converted back to an empty container.
/// </summary>
interface IContainerConverter<T>
{
    T Empty { get; }
}

/// <summary>
/// Converts arrays to lists, and lists and tuples to arrays. Before a call, the items of an argument are not checked, because
/// arrays can be long. An empty array is passed to scripts as None, unless it is the return value of a method or property. None
/// as an argument becomes null if the parameter is nullable, otherwise an empty array.
/// </summary>
sealed class ArrayConverter<T> : PyConverter<T[]?>, IContainerConverter<T[]?>
{
    public T[] Empty => [];

    public override bool Matches(BorrowedRef value, bool exact) =>
        value == Builtins.None || (PySequence.Is(value) && (!exact || Sequences.ItemsMatch<T>(value)));

    public override T[]? Read(BorrowedRef value)
    {
        if (value == Builtins.None)
            return null;
        if (!PySequence.Is(value))
            throw new PyTypeMismatchException(value, "list or tuple");
        var items = new T[PySequence.Count(value)];
        for (int i = 0; i < items.Length; i++)
            items[i] = TypeTraits<T>.AsItem(PySequence.Item(value, i));
        return items;
    }

    public override NewRef Write(T[]? value) => value is null or [] ? ToPython.None : Sequences.Write(value);
}

/// <summary>
/// Converts lists, sets, queues and other collections. An empty collection is passed to scripts as None, unless a method or
/// property returns it as an interface such as <c>IReadOnlyList</c>. None is converted to an empty collection.
/// </summary>
sealed class ListConverter<TList, T> : PyConverter<TList?>, IContainerConverter<TList?>
    where TList : class, IEnumerable<T>
{
    public TList Empty => Create([]);

    public override bool Matches(BorrowedRef value, bool exact) =>
        value == Builtins.None || (PySequence.Is(value) && Sequences.ItemsMatch<T>(value));

    public override TList Read(BorrowedRef value)
    {
        if (value == Builtins.None)
            return Empty;
        if (!PySequence.Is(value))
            throw new PyTypeMismatchException(value, "list or tuple");
        nint count = PySequence.Count(value);
        var items = new List<T>((int)count);
        for (nint i = 0; i < count; i++)
            items.Add(TypeTraits<T>.AsItem(PySequence.Item(value, i)));
        return Create(items);
    }

    static TList Create(List<T> items) => items as TList ?? (TList)Activator.CreateInstance(typeof(TList), items)!;

    public override NewRef Write(TList? value) => value is null || !value.Any() ? ToPython.None : Sequences.Write(value);
}

/// <summary>
/// Converts dictionaries. An empty dictionary is passed to scripts as None, and None is converted to an empty dictionary.
/// </summary>
sealed class DictionaryConverter<TDictionary, TKey, TValue> : PyConverter<TDictionary?>, IContainerConverter<TDictionary?>
    where TDictionary : class, IEnumerable<KeyValuePair<TKey, TValue>>
    where TKey : notnull
{
    public TDictionary Empty => Unsafe.As<TDictionary>(new Dictionary<TKey, TValue>());

    public override bool Matches(BorrowedRef value, bool exact)
    {
        if (value == Builtins.None)
            return true;
        if (!TypeChecks.Is(value, TypeFlags.DictSubclass))
            return false;
        foreach (var (key, item) in new PyEntries(value))
            if (!TypeTraits<TKey>.CheckItem(key) || !TypeTraits<TValue>.CheckItem(item))
                return false;
        return true;
    }

    public override TDictionary Read(BorrowedRef value)
    {
        if (value == Builtins.None)
            return Empty;
        if (!TypeChecks.Is(value, TypeFlags.DictSubclass))
            throw new PyTypeMismatchException(value, "dict");
        var entries = new Dictionary<TKey, TValue>((int)CPython.PyDict_Size(value));
        foreach (var (key, item) in new PyEntries(value))
            entries[TypeTraits<TKey>.As(key)] = TypeTraits<TValue>.AsItem(item);
        return Unsafe.As<TDictionary>(entries);
    }

    public override NewRef Write(TDictionary? value) =>
        value is null || !value.Any()
            ? ToPython.None
            : ToPython.Dictionary(value, TypeTraits<TKey>.From, TypeTraits<TValue>.From);
}

/// <summary>Checks and converts the items of arrays and lists.</summary>
public static class Sequences
{
    /// <summary>Returns whether all items of a list or tuple can be converted to the given type.</summary>
    internal static bool ItemsMatch<T>(BorrowedRef sequence)
    {
        nint count = PySequence.Count(sequence);
        for (nint i = 0; i < count; i++)
            if (!TypeTraits<T>.CheckItem(PySequence.Item(sequence, i)))
                return false;
        return true;
    }

    /// <summary>Returns the given array or list. Throws an exception if it contains null.</summary>
    public static TList Full<TList>(TList items)
        where TList : System.Collections.IEnumerable
    {
        foreach (object? item in items)
            if (item is null)
                throw new PyTypeMismatchException(
                    Builtins.None,
                    (typeof(TList).GetElementType() ?? typeof(TList).GetGenericArguments()[0]).Name
                );
        return items;
    }

    /// <summary>Creates a Python list. Returns None if <paramref name="items"/> is null.</summary>
    public static NewRef Write<T>(IEnumerable<T>? items)
    {
        if (items is null)
            return ToPython.None;
        var list = PyValue.List();
        try
        {
            foreach (T item in items)
                list.Add(PyValue.Of(TypeTraits<T>.From(item)));
            return list.Detach();
        }
        catch
        {
            list.Detach().Dispose();
            throw;
        }
    }
}
