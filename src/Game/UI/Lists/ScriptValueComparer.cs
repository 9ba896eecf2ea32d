using Interpreter.Binding;
using Interpreter.CApi;

namespace VoskEngine;

/// <summary>Compares values from scripts by the rules of Python.</summary>
static class ScriptValueComparer
{
    public static bool AreEqual(object? a, object? b)
    {
        if (a is PyObject first && b is PyObject second)
            return PyError.Check(CPython.PyObject_RichCompareBool(first.Ref, second.Ref, PyComparison.Equal)) != 0;
        // Numbers of different types are equal in Python if their values are, including bool. A Python int arrives as a larger
        // type than int.
        if (a is ValueType and IConvertible x && b is ValueType and IConvertible y && a.GetType() != b.GetType())
            return x.ToDouble(null) == y.ToDouble(null);
        return Equals(a, b);
    }
}
