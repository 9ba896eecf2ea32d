using Interpreter.Binding;
using Interpreter.CApi;

namespace VoskEngine;

/// <summary>Compares what scripts have handed over as scripts do it.</summary>
static class ScriptValues
{
    public static bool AreEqual(object? a, object? b)
    {
        if (a is PyObject first && b is PyObject second)
            return PyError.Check(CPython.PyObject_RichCompareBool(first.Ref, second.Ref, PyComparison.Equal)) != 0;
        // A script's int is longer than one of C#, and equals a float and even a bool of the same value.
        if (a is ValueType and IConvertible x && b is ValueType and IConvertible y && a.GetType() != b.GetType())
            return x.ToDouble(null) == y.ToDouble(null);
        return Equals(a, b);
    }
}
