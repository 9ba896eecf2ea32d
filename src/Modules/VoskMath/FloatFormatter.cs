using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>Formats numbers as Python does.</summary>
static class FloatFormatter
{
    /// <summary>Returns the result of Python's <c>repr()</c>, for example "1.0".</summary>
    public static string Format(float value)
    {
        using NewRef number = ToPython.Value(value);
        using NewRef repr = PyError.Check(CPython.PyObject_Repr(number.Borrow()));
        return FromPython.String(repr.Borrow());
    }
}
