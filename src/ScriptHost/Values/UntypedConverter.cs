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
sealed class UntypedConverter : PyConverter<object?>
{
    public override bool Matches(BorrowedRef value, bool exact) => true;

    public override object? Read(BorrowedRef value) =>
        VAzaviz.PyObject_GetType(value) switch
        {
            PyObjectType.NONE => null,
            PyObjectType.BOOL => FromPython.Boolean(value),
            PyObjectType.LONG => ReadInteger(value),
            PyObjectType.FLOAT => FromPython.Double(value),
            PyObjectType.STRING => FromPython.String(value),
            PyObjectType.BYTES => FromPython.Bytes(value).ToArray(),
            PyObjectType.Other => ReadObject(value),
            _ => new PyObject(value),
        };

    static object ReadInteger(BorrowedRef value)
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
        if (ProxyClass.Find(value) is { } type)
            return type.Type;
        if (PyConvert<Vector3>.Matches(value, exact: true))
            return PyConvert<Vector3>.Read(value);
        if (PyConvert<Quaternion>.Matches(value, exact: true))
            return PyConvert<Quaternion>.Read(value);
        return new PyObject(value);
    }

    public override NewRef Write(object? value) =>
        value switch
        {
            null => ToPython.None,
            bool typedValue => ToPython.Value(typedValue),
            int typedValue => ToPython.Value(typedValue),
            long typedValue => ToPython.Value(typedValue),
            float typedValue => ToPython.Value((double)typedValue),
            double typedValue => ToPython.Value(typedValue),
            string typedValue => ToPython.Value(typedValue),
            sbyte or byte or short or ushort => ToPython.Value(Convert.ToInt32(value)),
            uint typedValue => ToPython.Value((long)typedValue),
            ulong typedValue => ToPython.Value(typedValue),
            byte[] typedValue => ToPython.Value(typedValue),
            Enum => ToPython.Value(Convert.ToInt64(value)),
            PyObject typedValue => ToPython.Value(typedValue),
            Vector3 typedValue => PyConvert<Vector3>.Write(typedValue),
            Quaternion typedValue => PyConvert<Quaternion>.Write(typedValue),
            Type typedValue => TypeConverter.ToPython(typedValue),
            _ => Proxies.ToPython(RuntimeHelpers.GetObjectValue(value)),
        };
}
