using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

/// <summary>
/// Converts values for which C# declares only <see cref="object"/>. An int becomes a long, and a float becomes a
/// <see cref="double"/>. Values without a C# equivalent, such as lists, functions and very large integers, are passed as a
/// <see cref="PyObject"/>.
/// </summary>
sealed class UntypedRules : PyConverter<object?>
{
    public override bool Fits(BorrowedRef value, bool exact) => true;

    public override object? Read(BorrowedRef value) =>
        VAzaviz.PyObject_GetType(value) switch
        {
            PyObjectType.NONE => null,
            PyObjectType.BOOL => FromPython.Boolean(value),
            PyObjectType.LONG => ReadInt(value),
            PyObjectType.FLOAT => FromPython.Double(value),
            PyObjectType.STRING => FromPython.String(value),
            PyObjectType.BYTES => FromPython.Bytes(value).ToArray(),
            PyObjectType.Other => ReadObject(value),
            _ => new PyObject(value),
        };

    static object ReadInt(BorrowedRef value)
    {
        long number = CPython.PyLong_AsLongLong(value);
        if (number != -1 || CPython.PyErr_Occurred().IsNull)
            return number;
        CPython.PyErr_Clear();
        return new PyObject(value);
    }

    static object ReadObject(BorrowedRef value)
    {
        // Copy structs, because the script can still change its own.
        if (Proxies.Target(value) is { } target)
            return RuntimeHelpers.GetObjectValue(target);
        if (ProxyClass.Behind(value) is { } type)
            return type.Type;
        if (PyConvert<Vector3>.Fits(value, exact: true))
            return PyConvert<Vector3>.Read(value);
        if (PyConvert<Quaternion>.Fits(value, exact: true))
            return PyConvert<Quaternion>.Read(value);
        return new PyObject(value);
    }

    public override NewRef Write(object? value) =>
        value switch
        {
            null => ToPython.None,
            bool known => ToPython.Value(known),
            int known => ToPython.Value(known),
            long known => ToPython.Value(known),
            float known => ToPython.Value((double)known),
            double known => ToPython.Value(known),
            string known => ToPython.Value(known),
            sbyte or byte or short or ushort => ToPython.Value(Convert.ToInt32(value)),
            uint known => ToPython.Value((long)known),
            ulong known => ToPython.Value(known),
            byte[] known => ToPython.Value(known),
            Enum => ToPython.Value(Convert.ToInt64(value)),
            PyObject known => ToPython.Value(known),
            Vector3 known => PyConvert<Vector3>.Write(known),
            Quaternion known => PyConvert<Quaternion>.Write(known),
            Type known => TypeRules.ToPython(known),
            _ => Proxies.ToPython(RuntimeHelpers.GetObjectValue(value)),
        };
}
