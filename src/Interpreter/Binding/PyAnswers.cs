using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Return values and errors that generated functions share.</summary>
public static unsafe class PyAnswers
{
    /// <summary>Returns a length or hash. -1 would report an error, so it becomes -2, as in Python itself.</summary>
    public static nint Number(nint value) => value == -1 ? -2 : value;

    /// <summary>Returns the truth value of a result and releases it.</summary>
    public static int Truth(NewRef result)
    {
        using (result)
            return FromPython.Boolean(result.Borrow()) ? 1 : 0;
    }

    /// <summary>Returns the result of "!=" from the result of "==", which is released.</summary>
    public static nint Opposite(NewRef equal) => ToPython.Value(Truth(PyError.Check(equal)) == 0).Pointer;

    public static PyError CannotDelete(string what) => PyError.Of("AttributeError", $"can't delete {what}");

    /// <summary>
    /// Creates the error of an operator with its own text, into which the type names of both operands are inserted.
    /// </summary>
    public static PyError Misfit(string text, BorrowedRef left, BorrowedRef right)
    {
        BorrowedRef* operands = stackalloc BorrowedRef[] { left, right };
        return PyError.TypeError(PySignature.Fill(text, operands, 2));
    }

    /// <summary>Sets the script exception for an error in a property setter.</summary>
    public static int FailToSet(Exception fault, string property, BorrowedRef value, string? misfit)
    {
        if (fault is PyMisfit)
            fault = PyError.TypeError(misfit is null ? $"{property} {fault.Message}" : PySignature.Fill(misfit, &value, 1));
        return PyError.FailNumber(fault);
    }
}
