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
        using NewRef key = ToPython.Value(Key);
        BorrowedRef value = CPython.PyDict_GetItemWithError(dict, key.Borrow());
        return value.IsNull ? default! : TypeTraits<T>.As(value);
    }

    /// <summary>Anything but a dict shows that the script does not want the value.</summary>
    public static void Write(BorrowedRef dict, NewRef value)
    {
        using (value)
        {
            if (!Kinds.Is(dict, TypeFlags.DictSubclass))
                return;
            using NewRef key = ToPython.Value(Key);
            PyError.Check(CPython.PyDict_SetItem(dict, key.Borrow(), value.Borrow()));
        }
    }
}
