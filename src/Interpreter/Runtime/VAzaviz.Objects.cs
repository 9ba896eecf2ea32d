using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

// The types of objects, and errors for scripts.
public static unsafe partial class VAzaviz
{
    static readonly (TypeFlags Flag, PyObjectType Type)[] typesByFlag =
    [
        (TypeFlags.StringSubclass, PyObjectType.STRING),
        (TypeFlags.BytesSubclass, PyObjectType.BYTES),
        (TypeFlags.TupleSubclass, PyObjectType.TUPLE),
        (TypeFlags.ListSubclass, PyObjectType.LIST),
        (TypeFlags.DictSubclass, PyObjectType.DICT),
    ];

    /// <summary>Returns the type of a value. Instances of a subclass have the type of its built-in base class.</summary>
    public static PyObjectType PyObject_GetType(BorrowedRef value)
    {
        if (IsNull(value))
            return PyObjectType.Other;
        BorrowedRef type = ObjectMemory.Type(value);
        if (value == Builtins.None)
            return PyObjectType.NONE;
        if (type == Builtins.Bool)
            return PyObjectType.BOOL;
        var flags = (TypeFlags)CPython.PyType_GetFlags(type);
        if ((flags & TypeFlags.IntSubclass) != 0)
            return PyObjectType.LONG;
        if (TypeChecks.IsFloat(value))
            return PyObjectType.FLOAT;
        foreach (var (flag, baseType) in typesByFlag)
        {
            if ((flags & flag) != 0)
                return baseType;
        }
        return PyObjectType.Other;
    }

    /// <summary>Returns the name of a value's type without its module, or null for a null reference.</summary>
    public static string? PyObject_GetTypeName(BorrowedRef value) => IsNull(value) ? null : TypeNames.Of(value);

    /// <summary>Sets an Exception with a message as the pending error.</summary>
    public static void PySetException(string message)
    {
        fixed (byte* utf8 = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(Builtins.Exception, utf8);
    }
}
