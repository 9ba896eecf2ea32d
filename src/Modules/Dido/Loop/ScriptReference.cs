using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// Keeps objects that scripts can access alive while C# uses them. Otherwise they would be closed when the last script reference
/// is released.
/// </summary>
static class ScriptReference
{
    /// <summary>
    /// Returns a reference that keeps an object alive. Returns null outside the interpreter's thread, where only the owner closes
    /// an object.
    /// </summary>
    public static PyObject? Create(IPyInstance value) =>
        InterpreterSession.IsMainThread ? PyObject.FromOwned(PyInstances.ToPython(value)) : null;
}
