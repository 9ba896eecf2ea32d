using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Return values and errors that generated functions share.</summary>
public static unsafe class PyResults
{
    /// <summary>
    /// Returns a length or hash, but -2 instead of -1, which would report an error. Python does the same for hashes.
    /// </summary>
    public static nint AvoidErrorCode(nint value) => value == -1 ? -2 : value;

    /// <summary>Returns 1 if a result is true in Python, otherwise 0, and releases the result.</summary>
    public static int ToTruthValue(NewRef result)
    {
        using (result)
            return FromPython.Boolean(result.Borrow()) ? 1 : 0;
    }

    /// <summary>Returns the result of "!=" from the result of "==", which is released.</summary>
    public static nint Negate(NewRef equal) => ToPython.Value(ToTruthValue(PyError.Check(equal)) == 0).Pointer;

    public static PyError CannotDelete(string member) => PyError.Of("AttributeError", $"can't delete {member}");

    /// <summary>
    /// Creates the TypeError of an operator. The type names of both operands are inserted into the format string.
    /// </summary>
    public static PyError OperandError(string format, BorrowedRef left, BorrowedRef right)
    {
        BorrowedRef* operands = stackalloc BorrowedRef[] { left, right };
        return PyError.TypeError(PySignature.FormatMessage(format, operands, 2));
    }

    /// <summary>Sets the pending error for an exception in a property setter and returns -1.</summary>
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
