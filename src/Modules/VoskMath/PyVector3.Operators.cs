using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

// The operators of vectors. Scripts use them thousands of times per frame. Therefore the methods have the signatures that the
// interpreter expects, and usually allocate only one Python object.
public partial struct PyVector3
{
    [Py("__add__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Add(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            return Is(left) && Is(right) ? Make(Value(left) + Value(right)).Pointer : Refuse("+", left, right);
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [Py("__sub__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Subtract(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            return Is(left) && Is(right) ? Make(Value(left) - Value(right)).Pointer : Refuse("-", left, right);
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [Py("__mul__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Multiply(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            return Is(left) && IsNumber(right)
                ? Make(Value(left) * FromPython.Single(right)).Pointer
                : RefuseNumber("*", left, right);
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [Py("__truediv__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Divide(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            if (!Is(left) || !IsNumber(right))
                return RefuseNumber("/", left, right);
            float divisor = FromPython.Single(right);
            Vector3 vector = Value(left);
            return Make(MathF.Abs(divisor) > VectorMaths.DivisionGuard ? vector / divisor : vector).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>Supports only == and !=.</summary>
    [Py("__eq__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Compare(BorrowedRef left, BorrowedRef right, int operation)
    {
        try
        {
            if (operation is not (PyComparison.Equal or PyComparison.NotEqual))
                return Known.NotImplemented.Own().Pointer;
            bool same = Is(right) && VectorMaths.Same(Value(left), Value(right));
            return ToPython.Value(same == (operation == PyComparison.Equal)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    static Vector3 Value(BorrowedRef vector) => PyStructs.Fields<PyVector3>(vector.Pointer).value;

    /// <summary>Tests the most common types first.</summary>
    static bool IsNumber(BorrowedRef value) =>
        InPlace.Type(value) == Known.Float || Kinds.Is(value, TypeFlags.IntSubclass) || Kinds.IsFloat(value);

    static nint Refuse(string sign, BorrowedRef left, BorrowedRef right) =>
        PyError.Fail(PyError.TypeError($"Type Error for {sign}: '{TypeNames.Of(left)}' and '{TypeNames.Of(right)}'"));

    static nint RefuseNumber(string sign, BorrowedRef left, BorrowedRef right) =>
        Is(left)
            ? PyError.Fail(PyError.TypeError($"Type Error for {sign}: 'Vector3' and '{TypeNames.Of(right)}'"))
            : Refuse(sign, left, right);
}
