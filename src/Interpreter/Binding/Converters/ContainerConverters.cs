/*
 * Converts lists, tuples and dictionaries by handing each item, key and value to PyConvert of its
 * type, so nested collections work by recursion. Matches tests the container and then its content
 * without building anything. Read checks only the container itself and leaves unsuitable items to
 * the item converters. It fills a List or Dictionary and returns that object as the requested
 * type.
 */
using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Converts C# arrays and lists to new Python lists, and Python lists and tuples to C# arrays and lists.</summary>
sealed class SequenceConverter<TSequence, T> : PyConverter<TSequence?>
    where TSequence : class, IEnumerable<T>
{
    public override bool Matches(BorrowedRef value, bool exact)
    {
        if (!PySequence.Is(value))
            return false;
        // An empty list or tuple matches whatever T is, since there is no item to reject it.
        for (nint i = 0; i < PySequence.Count(value); i++)
            if (!PyConvert<T>.Matches(PySequence.Item(value, i), exact))
                return false;
        return true;
    }

    public override TSequence Read(BorrowedRef value)
    {
        if (!PySequence.Is(value))
            throw new PyTypeMismatchException(value, "list");
        var items = new List<T>((int)PySequence.Count(value));
        for (nint i = 0; i < PySequence.Count(value); i++)
            items.Add(PyConvert<T>.Read(PySequence.Item(value, i)));
        // Unsafe.As checks nothing, so this relies on PyConverters choosing this class only for
        // T[] and for List, IReadOnlyList and IEnumerable of T, which a List of T can stand for.
        return typeof(TSequence) == typeof(T[]) ? Unsafe.As<TSequence>(items.ToArray()) : Unsafe.As<TSequence>(items);
    }

    public override NewRef Write(TSequence? value)
    {
        if (value is null)
            return ToPython.None;
        NewRef list = PyError.Check(CPython.PyList_New(0));
        try
        {
            foreach (T item in value)
            {
                using NewRef converted = PyConvert<T>.Write(item);
                // PyList_Append takes its own reference, so the one held by converted must still
                // be released in each pass.
                PyError.Check(CPython.PyList_Append(list.Borrow(), converted.Borrow()));
            }
            return list;
        }
        catch
        {
            // The caller never receives the list after a failure, so its reference is released
            // here, and with it the items added so far.
            list.Dispose();
            throw;
        }
    }
}

/// <summary>Converts dictionaries. The order of the entries is kept.</summary>
sealed unsafe class DictionaryConverter<TDictionary, TKey, TValue> : PyConverter<TDictionary?>
    where TDictionary : class, IEnumerable<KeyValuePair<TKey, TValue>>
    where TKey : notnull
{
    public override bool Matches(BorrowedRef value, bool exact)
    {
        if (!TypeChecks.Is(value, TypeFlags.DictSubclass))
            return false;
        foreach (var (key, item) in new PyEntries(value))
            if (!PyConvert<TKey>.Matches(key, exact) || !PyConvert<TValue>.Matches(item, exact))
                return false;
        return true;
    }

    public override TDictionary Read(BorrowedRef value)
    {
        if (!TypeChecks.Is(value, TypeFlags.DictSubclass))
            throw new PyTypeMismatchException(value, "dict");
        var entries = new Dictionary<TKey, TValue>((int)CPython.PyDict_Size(value));
        // Different Python keys can become equal in C#, and then the later one wins. With bool
        // keys, {1: 'a', 2: 'b'} gives the single entry true with 'b'.
        foreach (var (key, item) in new PyEntries(value))
            entries[PyConvert<TKey>.Read(key)] = PyConvert<TValue>.Read(item);
        return Unsafe.As<TDictionary>(entries);
    }

    public override NewRef Write(TDictionary? value) =>
        value is null ? ToPython.None : ToPython.Dictionary(value, PyConvert<TKey>.Write, PyConvert<TValue>.Write);
}
