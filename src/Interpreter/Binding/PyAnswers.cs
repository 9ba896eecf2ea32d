using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Small answers and refusals that generated functions share.</summary>
public static unsafe class PyAnswers
{
    /// <summary>A length or hash. -1 would mean a failure, so a hash of -1 becomes -2, as everywhere in Python.</summary>
    public static nint Number(nint value) => value == -1 ? -2 : value;

    /// <summary>The truth of a result, which is used up.</summary>
    public static int Truth(NewRef result)
    {
        using (result)
            return FromPython.Boolean(result.Borrow()) ? 1 : 0;
    }

    /// <summary>The result of "!=" from that of "==", which is used up.</summary>
    public static nint Opposite(NewRef equal) => ToPython.Value(Truth(PyError.Check(equal)) == 0).Pointer;

    public static PyError CannotDelete(string what) => PyError.Of("AttributeError", $"can't delete {what}");

    /// <summary>An operator's own error text, with the type names of both operands.</summary>
    public static PyError Misfit(string text, BorrowedRef left, BorrowedRef right)
    {
        BorrowedRef* operands = stackalloc BorrowedRef[] { left, right };
        return PyError.TypeError(PySignature.Fill(text, operands, 2));
    }

    /// <summary>Turns what went wrong in a setter into the script's exception.</summary>
    public static int FailToSet(Exception fault, string property, BorrowedRef value, string? misfit)
    {
        if (fault is PyMisfit)
            fault = PyError.TypeError(misfit is null ? $"{property} {fault.Message}" : PySignature.Fill(misfit, &value, 1));
        return PyError.FailNumber(fault);
    }
}
