using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Accesses attributes by name. Names are interned as Python strings, so that the interpreter can compare them by identity.
/// </summary>
public static class PyNames
{
    static readonly Dictionary<string, nint> interned = new(StringComparer.Ordinal);

    static PyNames() => InterpreterSession.Ended += interned.Clear;

    /// <summary>Returns the value of an attribute, or null with a pending error if the attribute cannot be read.</summary>
    public static NewRef GetAttribute(BorrowedRef target, string name) => CPython.PyObject_GetAttr(target, Intern(name));

    public static void Set(BorrowedRef target, string name, PyValue value)
    {
        int result = CPython.PyObject_SetAttr(target, Intern(name), new(value.Pointer));
        CPython.Release(value.Pointer);
        PyError.Check(result);
    }

    /// <summary>Returns whether a Python string equals a name.</summary>
    public static bool AreEqual(BorrowedRef text, string name)
    {
        if (!ObjectMemory.TryReadAscii(text, out var characters))
            return FromPython.String(text) == name;
        if (characters.Length != name.Length)
            return false;
        for (int i = 0; i < name.Length; i++)
            if (characters[i] != name[i])
                return false;
        return true;
    }

    /// <summary>Returns the interned Python string for a name. The string lives as long as the interpreter.</summary>
    public static unsafe BorrowedRef Intern(string name)
    {
        if (interned.TryGetValue(name, out nint text))
            return new(text);
        fixed (byte* utf8 = System.Text.Encoding.UTF8.GetBytes(name + '\0'))
            text = PyError.Check(CPython.PyUnicode_InternFromString(utf8)).Pointer;
        interned.Add(name, text);
        return new(text);
    }
}
