using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Implements out and ref parameters for scripts. The caller passes a dict and finds the value under the key "out" after the
/// call. A ref parameter also has its initial value there.
/// </summary>
public static class OutParameters
{
    const string Key = "out";

    public static T Read<T>(BorrowedRef dict)
    {
        if (!TypeChecks.Is(dict, TypeFlags.DictSubclass))
            return default!;
        BorrowedRef value = CPython.PyDict_GetItemWithError(dict, PyNames.Intern(Key));
        return value.IsNull ? default! : TypeTraits<T>.As(value);
    }

    /// <summary>
    /// Stores the value of an out parameter in the dict that the script passed. Does nothing if the script passed a value of
    /// another type.
    /// </summary>
    public static void Write(BorrowedRef dict, NewRef value)
    {
        using (value)
        {
            if (!TypeChecks.Is(dict, TypeFlags.DictSubclass))
                return;
            PyError.Check(CPython.PyDict_SetItem(dict, PyNames.Intern(Key), value.Borrow()));
        }
    }
}
