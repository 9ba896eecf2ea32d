using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>Any object: its kind, its type's name, and errors for scripts.</summary>
public static unsafe partial class VAzaviz
{
    static readonly (TypeFlags Flag, PyObjectType Type)[] kinds =
    [
        (TypeFlags.StringSubclass, PyObjectType.STRING),
        (TypeFlags.BytesSubclass, PyObjectType.BYTES),
        (TypeFlags.TupleSubclass, PyObjectType.TUPLE),
        (TypeFlags.ListSubclass, PyObjectType.LIST),
        (TypeFlags.DictSubclass, PyObjectType.DICT),
    ];

    /// <summary>The kind of a value; one of a derived class is of its base's kind.</summary>
    public static PyObjectType PyObject_GetType(BorrowedRef value)
    {
        if (IsNull(value))
            return PyObjectType.Other;
        BorrowedRef type = InPlace.Type(value);
        if (value == Known.None)
            return PyObjectType.NONE;
        if (type == Known.Bool)
            return PyObjectType.BOOL;
        var flags = (TypeFlags)CPython.PyType_GetFlags(type);
        if ((flags & TypeFlags.IntSubclass) != 0)
            return PyObjectType.LONG;
        if (Kinds.IsFloat(value))
            return PyObjectType.FLOAT;
        foreach (var (flag, kind) in kinds)
        {
            if ((flags & flag) != 0)
                return kind;
        }
        return PyObjectType.Other;
    }

    /// <summary>The name of the value's type without its module; null for a null reference.</summary>
    public static string? PyObject_GetTypeName(BorrowedRef value) => IsNull(value) ? null : TypeNames.Of(value);

    /// <summary>Makes a plain Exception with this text the pending error.</summary>
    public static void PySetException(string message)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(message + '\0'))
            CPython.PyErr_SetString(Known.Exception, text);
    }
}
