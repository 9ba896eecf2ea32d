using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// Keeps objects that scripts know from ending while C# still uses them: the last script reference would close them.
/// </summary>
static class ScriptHold
{
    /// <summary>Null where no interpreter runs, and nothing ends an object but its owner.</summary>
    public static PyObject? On(IPyInstance value) =>
        InterpreterRun.Number != 0 ? PyObject.Take(PyInstances.ToPython(value)) : null;
}
