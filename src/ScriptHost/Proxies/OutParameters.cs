using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Parameters by reference: a script passes a dict in their place and finds the value under "out" after the call. Where C# also
/// reads the parameter, the dict brings it along under the same key.
/// </summary>
public static class OutParameters
{
    const string Key = "out";

    public static T Read<T>(BorrowedRef dict)
    {
        if (!Kinds.Is(dict, TypeFlags.DictSubclass))
            return default!;
        BorrowedRef value = CPython.PyDict_GetItemWithError(dict, PyNames.Intern(Key));
        return value.IsNull ? default! : TypeTraits<T>.As(value);
    }

    /// <summary>Anything but a dict shows that the script does not want the value.</summary>
    public static void Write(BorrowedRef dict, NewRef value)
    {
        using (value)
        {
            if (!Kinds.Is(dict, TypeFlags.DictSubclass))
                return;
            PyError.Check(CPython.PyDict_SetItem(dict, PyNames.Intern(Key), value.Borrow()));
        }
    }
}
