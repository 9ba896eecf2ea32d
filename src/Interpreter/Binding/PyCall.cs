using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Calls Python functions, with vectorcall if the Python version supports it.</summary>
public static unsafe class PyCall
{
    // All Python versions have this function under one of three names. The last parameter is for keywords and always 0.
    static readonly delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef*, nint, nint, NewRef> call = (delegate* unmanaged[Cdecl]<
        BorrowedRef,
        BorrowedRef*,
        nint,
        nint,
        NewRef>)Find();

    static nint Find()
    {
        foreach (string name in (string[])["PyObject_Vectorcall", "PyObject_VectorcallDict", "_PyObject_FastCallDict"])
            if (PythonLibrary.Export(name) is not 0 and var address)
                return address;
        throw new PythonLibraryException($"{PythonLibrary.Path} has no function for vectorcall.");
    }

    /// <summary>
    /// Calls a function. The arguments are borrowed. Returns null and leaves the error pending if the call fails.
    /// </summary>
    internal static NewRef Plain(BorrowedRef callable, BorrowedRef* arguments, nint count)
    {
        // Keep the function alive: it may release itself while it runs.
        using NewRef running = callable.Own();
        return call(callable, arguments, count, 0);
    }

    /// <summary>Calls a function and releases the arguments, even if the call fails.</summary>
    internal static NewRef Function(BorrowedRef callable, scoped ReadOnlySpan<PyValue> arguments) =>
        PyError.Check(Raw(callable, arguments));

    /// <summary>
    /// Calls a function and releases the arguments. Returns null and leaves the error pending if the call fails.
    /// </summary>
    public static NewRef Raw(BorrowedRef callable, scoped ReadOnlySpan<PyValue> arguments)
    {
        fixed (PyValue* items = arguments)
        {
            NewRef result = Plain(callable, (BorrowedRef*)items, arguments.Length);
            foreach (PyValue argument in arguments)
                CPython.Release(argument.Pointer);
            return result;
        }
    }

    /// <summary>
    /// Calls a bound function with keyword arguments from a dict, which are converted to the vectorcall layout.
    /// </summary>
    public static NewRef Unpack(
        delegate* <nint, BorrowedRef*, nint, BorrowedRef, NewRef> function,
        nint self,
        BorrowedRef* arguments,
        nint count,
        BorrowedRef dict
    )
    {
        nint named = CPython.PyDict_Size(dict);
        using NewRef names = PyError.Check(CPython.PyTuple_New(named));
        var all = new BorrowedRef[count + named];
        new ReadOnlySpan<BorrowedRef>(arguments, (int)count).CopyTo(all);
        int index = 0;
        foreach (var (name, value) in new PyEntries(dict))
        {
            CPython.PyTuple_SetItem(names.Borrow(), index, name.Own().Steal());
            all[count + index++] = value;
        }
        fixed (BorrowedRef* items = all)
            return function(self, items, count, named == 0 ? default : names.Borrow());
    }

    internal static NewRef Method(BorrowedRef target, string name, scoped ReadOnlySpan<PyValue> arguments)
    {
        using NewRef method = PyNames.Find(target, name);
        if (!method.IsNull)
            return Function(method.Borrow(), arguments);
        var missing = PyError.TakePending();
        foreach (PyValue argument in arguments)
            CPython.Release(argument.Pointer);
        throw missing;
    }
}
