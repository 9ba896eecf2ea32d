using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>Numbers as scripts write them.</summary>
static class Floats
{
    /// <summary>The shortest text that reads back to the same number, "1.0" and not "1".</summary>
    public static string Text(float value)
    {
        using NewRef number = ToPython.Value(value);
        using NewRef text = PyError.Check(CPython.PyObject_Repr(number.Borrow()));
        return FromPython.String(text.Borrow());
    }
}
