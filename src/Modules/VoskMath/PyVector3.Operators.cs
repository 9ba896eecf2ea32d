/*
 * Implements +, -, *, / and the comparison of vectors as functions that the interpreter calls
 * directly. They receive borrowed references and return an owned pointer to the result. The
 * operand types are tested first, because GetValue then reads the fields without a check. Each
 * body is wrapped in a try block, since an exception that left an unmanaged entry point would end
 * the process; PyError.Fail passes it to Python instead.
 */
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
            // Both sides are tested because the interpreter also calls this function when only the
            // right operand is a vector.
            return Is(left) && Is(right) ? Make(GetValue(left) + GetValue(right)).Pointer : FailOperands("+", left, right);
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
            return Is(left) && Is(right) ? Make(GetValue(left) - GetValue(right)).Pointer : FailOperands("-", left, right);
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>
    /// Only a vector times a number is supported. For 2 * v the left operand is the number, so the
    /// result is a type error.
    /// </summary>
    [Py("__mul__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Multiply(BorrowedRef left, BorrowedRef right)
    {
        try
        {
            return Is(left) && IsNumber(right)
                ? Make(GetValue(left) * FromPython.Single(right)).Pointer
                : FailNumberOperand("*", left, right);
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
                return FailNumberOperand("/", left, right);
            float divisor = FromPython.Single(right);
            Vector3 vector = GetValue(left);
            // A divisor that is too close to 0 returns an unchanged copy of the vector instead of
            // raising an error. NaN does the same, because its comparison is false.
            return Make(MathF.Abs(divisor) > VectorMath.DivisionGuard ? vector / divisor : vector).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>Compares a vector with another value. Only == and != are supported.</summary>
    [Py("__eq__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Compare(BorrowedRef left, BorrowedRef right, int operation)
    {
        try
        {
            // The caller takes ownership of the returned pointer, so even the shared
            // NotImplemented object needs a new reference.
            if (operation is not (PyComparison.Equal or PyComparison.NotEqual))
                return Builtins.NotImplemented.Own().Pointer;
            // Only the right side is tested, as the interpreter passes an instance of this type on
            // the left. Another type on the right counts as unequal.
            bool areEqual = Is(right) && VectorMath.AreEqual(GetValue(left), GetValue(right));
            // Covers both operators: for != with unequal values, false == false gives True.
            return ToPython.Value(areEqual == (operation == PyComparison.Equal)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>
    /// The caller must have tested the object with Is, since any other object's memory would be
    /// misread as a vector.
    /// </summary>
    static Vector3 GetValue(BorrowedRef vector) => PyStructs.GetReference<PyVector3>(vector.Pointer).value;

    /// <summary>Returns whether a value is a float or an int. The most common types are tested first.</summary>
    static bool IsNumber(BorrowedRef value) =>
        ObjectMemory.Type(value) == Builtins.Float || TypeChecks.Is(value, TypeFlags.IntSubclass) || TypeChecks.IsFloat(value);

    static nint FailOperands(string operatorSymbol, BorrowedRef left, BorrowedRef right) =>
        PyError.Fail(PyError.TypeError($"Type Error for {operatorSymbol}: '{TypeNames.Of(left)}' and '{TypeNames.Of(right)}'"));

    /// <summary>
    /// If the left operand is a vector, the right one is at fault. The message then says 'Vector3'
    /// even for a derived script class.
    /// </summary>
    static nint FailNumberOperand(string operatorSymbol, BorrowedRef left, BorrowedRef right) =>
        Is(left)
            ? PyError.Fail(PyError.TypeError($"Type Error for {operatorSymbol}: 'Vector3' and '{TypeNames.Of(right)}'"))
            : FailOperands(operatorSymbol, left, right);
}
