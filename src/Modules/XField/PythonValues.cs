using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>Compares, converts and accesses Python values.</summary>
static unsafe class PythonValues
{
    public static bool AreEqual(BorrowedRef a, BorrowedRef b)
    {
        // The comparison can run a script that releases the values, so keep them alive.
        using NewRef keptA = a.Own(),
            keptB = b.Own();
        return PyError.Check(CPython.PyObject_RichCompareBool(a, b, PyComparison.Equal)) != 0;
    }

    public static bool IsDict(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.DictSubclass);

    public static bool IsList(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.ListSubclass);

    public static bool IsAsciiText(BorrowedRef value, ReadOnlySpan<byte> ascii) =>
        ObjectMemory.TryReadAscii(value, out var characters) && characters.SequenceEqual(ascii);

    /// <summary>Returns the text of a key, like Python's str(). The database stores all keys as text.</summary>
    public static string GetText(BorrowedRef key)
    {
        using NewRef text = PyError.Check(CPython.PyObject_Str(key));
        return FromPython.String(text.Borrow());
    }

    /// <summary>Converts an iterable to a list, like Python's list().</summary>
    public static NewRef ToList(BorrowedRef values)
    {
        using NewRef arguments = PyError.Check(CPython.PyTuple_New(1));
        CPython.PyTuple_SetItem(arguments.Borrow(), 0, values.Own().Steal());
        return PyError.Check(CPython.PyObject_CallObject(Builtins.List, arguments.Borrow()));
    }

    /// <summary>Returns the value under a key, or null.</summary>
    public static BorrowedRef Find(BorrowedRef dict, BorrowedRef key)
    {
        BorrowedRef value = CPython.PyDict_GetItemWithError(dict, key);
        return value.IsNull && !CPython.PyErr_Occurred().IsNull ? throw PyError.TakePending() : value;
    }

    /// <summary>Returns the value under a name, or null.</summary>
    public static BorrowedRef Find(BorrowedRef dict, ReadOnlySpan<byte> key)
    {
        fixed (byte* text = key)
            return CPython.PyDict_GetItemString(dict, text);
    }

    public static void Set(BorrowedRef dict, BorrowedRef key, BorrowedRef value) =>
        PyError.Check(CPython.PyDict_SetItem(dict, key, value));

    public static void Set(BorrowedRef dict, ReadOnlySpan<byte> key, BorrowedRef value)
    {
        fixed (byte* text = key)
            PyError.Check(CPython.PyDict_SetItemString(dict, text, value));
    }

    public static void Set(BorrowedRef dict, string key, BorrowedRef value)
    {
        using NewRef text = ToPython.Value(key);
        Set(dict, text.Borrow(), value);
    }

    /// <summary>Calls a method without arguments if the object has it. Exceptions are reported and not passed on.</summary>
    public static void CallHook(BorrowedRef target, ReadOnlySpan<byte> name)
    {
        fixed (byte* text = name)
        {
            if (CPython.PyObject_HasAttrString(target, text) == 0)
                return;
            using NewRef method = CPython.PyObject_GetAttrString(target, text);
            using NewRef result = method.IsNull ? default : CPython.PyObject_CallObject(method.Borrow(), default);
            if (!result.IsNull)
                return;
            using var error = PyError.TakePending();
            error.Show();
        }
    }
}
