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
}
