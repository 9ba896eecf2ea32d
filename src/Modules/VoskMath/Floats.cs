using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>Formats numbers as Python does.</summary>
static class Floats
{
    /// <summary>Returns the shortest text that can be converted back to the same number. Whole numbers end with ".0".</summary>
    public static string Text(float value)
    {
        using NewRef number = ToPython.Value(value);
        using NewRef text = PyError.Check(CPython.PyObject_Repr(number.Borrow()));
        return FromPython.String(text.Borrow());
    }
}
