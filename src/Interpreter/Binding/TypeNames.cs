using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Returns type names for error messages.</summary>
public static class TypeNames
{
    /// <summary>Returns the <c>__name__</c> of a type, without its module.</summary>
    public static unsafe string OfType(BorrowedRef type)
    {
        fixed (byte* attribute = "__name__"u8)
        {
            using NewRef name = PyError.Check(CPython.PyObject_GetAttrString(type, attribute));
            return FromPython.String(name.Borrow());
        }
    }

    /// <summary>Returns the name of a value's type, such as "int".</summary>
    public static string Of(BorrowedRef value) => OfType(ObjectMemory.Type(value));

    /// <summary>
    /// Returns the type names of the arguments of a call, such as "int, str". An argument that is a type itself is listed as
    /// "class int".
    /// </summary>
    public static unsafe string Of(BorrowedRef* arguments, nint count)
    {
        var names = new string[count];
        for (int i = 0; i < count; i++)
            names[i] = TypeChecks.Is(arguments[i], TypeFlags.TypeSubclass) ? "class " + OfType(arguments[i]) : Of(arguments[i]);
        return string.Join(", ", names);
    }
}
