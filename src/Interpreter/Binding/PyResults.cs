using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Return values and errors that generated functions share.</summary>
public static unsafe class PyResults
{
    /// <summary>Returns a length or hash. -1 would report an error, so it becomes -2, as in Python itself.</summary>
    public static nint AvoidErrorCode(nint value) => value == -1 ? -2 : value;

    /// <summary>Returns the truth value of a result and releases it.</summary>
    public static int ToTruthValue(NewRef result)
    {
        using (result)
            return FromPython.Boolean(result.Borrow()) ? 1 : 0;
    }

    /// <summary>Returns the result of "!=" from the result of "==", which is released.</summary>
    public static nint Negate(NewRef equal) => ToPython.Value(ToTruthValue(PyError.Check(equal)) == 0).Pointer;

    public static PyError CannotDelete(string member) => PyError.Of("AttributeError", $"can't delete {member}");

    /// <summary>
    /// Creates the error of an operator with its own text, into which the type names of both operands are inserted.
    /// </summary>
    public static PyError OperandError(string format, BorrowedRef left, BorrowedRef right)
    {
        BorrowedRef* operands = stackalloc BorrowedRef[] { left, right };
        return PyError.TypeError(PySignature.FormatMessage(format, operands, 2));
    }

    /// <summary>Sets the script exception for an error in a property setter.</summary>
    public static int FailSetter(Exception exception, string property, BorrowedRef value, string? mismatchMessage)
    {
        if (exception is PyTypeMismatchException)
            exception = PyError.TypeError(
                mismatchMessage is null
                    ? $"{property} {exception.Message}"
                    : PySignature.FormatMessage(mismatchMessage, &value, 1)
            );
        return PyError.FailNumber(exception);
    }
}
