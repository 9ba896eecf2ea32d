using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The names of types for error texts.</summary>
public static class TypeNames
{
    /// <summary>The type's <c>__name__</c>, without its module.</summary>
    public static unsafe string Short(BorrowedRef type)
    {
        fixed (byte* attribute = "__name__"u8)
        {
            using NewRef name = PyError.Check(CPython.PyObject_GetAttrString(type, attribute));
            return FromPython.String(name.Borrow());
        }
    }

    /// <summary>The name of a value's type: "int".</summary>
    public static string Of(BorrowedRef value) => Short(InPlace.Type(value));

    /// <summary>The same for the arguments of a call: "int, str".</summary>
    public static unsafe string Of(BorrowedRef* arguments, nint count)
    {
        var names = new string[count];
        for (int i = 0; i < count; i++)
            names[i] = Kinds.Is(arguments[i], TypeFlags.TypeSubclass) ? "class " + Short(arguments[i]) : Of(arguments[i]);
        return string.Join(", ", names);
    }
}
