using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// Keeps objects that scripts know from ending while C# still uses them: the last script reference would close them.
/// </summary>
static class ScriptHold
{
    /// <summary>Null outside the interpreter's thread, where nothing ends an object but its owner.</summary>
    public static PyObject? On(IPyInstance value) =>
        InterpreterRun.OnMainThread ? PyObject.Take(PyInstances.ToPython(value)) : null;
}
