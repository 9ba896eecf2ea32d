using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Calls Python functions through the vectorcall function of the C API or its equivalent in older Python versions.
/// </summary>
public static unsafe class PyCall
{
    // All Python versions have this function under one of three names. The last parameter is for keywords and always 0.
    static readonly delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef*, nint, nint, NewRef> vectorcall =
        (delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef*, nint, nint, NewRef>)FindVectorcall();

    static nint FindVectorcall()
    {
        foreach (string name in (string[])["PyObject_Vectorcall", "PyObject_VectorcallDict", "_PyObject_FastCallDict"])
            if (PythonLibrary.FindExport(name) is not 0 and var address)
                return address;
        throw new PythonLibraryException($"{PythonLibrary.Path} has no function for vectorcall.");
    }

    /// <summary>
    /// Calls a function without releasing the arguments. Returns null and leaves the error pending if the call fails.
    /// </summary>
    internal static NewRef TryCallBorrowed(BorrowedRef callable, BorrowedRef* arguments, nint count)
    {
        // Keep the function alive: it may release itself while it runs.
        using NewRef reference = callable.Own();
        return vectorcall(callable, arguments, count, 0);
    }

    /// <summary>Calls a function and releases the arguments, even if the call fails.</summary>
    internal static NewRef Call(BorrowedRef callable, scoped ReadOnlySpan<PyValue> arguments) =>
        PyError.Check(TryCall(callable, arguments));

    /// <summary>
    /// Calls a function and releases the arguments. Returns null and leaves the error pending if the call fails.
    /// </summary>
    public static NewRef TryCall(BorrowedRef callable, scoped ReadOnlySpan<PyValue> arguments)
    {
        fixed (PyValue* items = arguments)
        {
            NewRef result = TryCallBorrowed(callable, (BorrowedRef*)items, arguments.Length);
            foreach (PyValue argument in arguments)
                CPython.Release(argument.Pointer);
            return result;
        }
    }

    /// <summary>
    /// Calls a generated function with keyword arguments from a dict, which are converted to the vectorcall layout.
    /// </summary>
    public static NewRef CallWithDict(
        delegate* <nint, BorrowedRef*, nint, BorrowedRef, NewRef> function,
        nint self,
        BorrowedRef* arguments,
        nint count,
        BorrowedRef dict
    )
    {
        nint keywordCount = CPython.PyDict_Size(dict);
        using NewRef keywordNames = PyError.Check(CPython.PyTuple_New(keywordCount));
        var allArguments = new BorrowedRef[count + keywordCount];
        new ReadOnlySpan<BorrowedRef>(arguments, (int)count).CopyTo(allArguments);
        int index = 0;
        foreach (var (name, value) in new PyEntries(dict))
        {
            CPython.PyTuple_SetItem(keywordNames.Borrow(), index, name.Own().Steal());
            allArguments[count + index++] = value;
        }
        fixed (BorrowedRef* items = allArguments)
            return function(self, items, count, keywordCount == 0 ? default : keywordNames.Borrow());
    }

    internal static NewRef CallMethod(BorrowedRef target, string name, scoped ReadOnlySpan<PyValue> arguments)
    {
        using NewRef method = PyNames.GetAttribute(target, name);
        if (!method.IsNull)
            return Call(method.Borrow(), arguments);
        var error = PyError.TakePending();
        foreach (PyValue argument in arguments)
            CPython.Release(argument.Pointer);
        throw error;
    }
}
