using System.Collections;
using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;

namespace ScriptHost;

/// <summary>
/// Finds the converter of a type. Simple types have predefined converters; for other types, the generic converter is selected by
/// the kind of type.
/// </summary>
static class ValueRules
{
    internal static PyConverter<T> Find<T>() =>
        (PyConverter<T>)(PlainRules.Find(typeof(T)) ?? Activator.CreateInstance(ForShape(typeof(T)))!);

    static Type ForShape(Type type)
    {
        if (type == typeof(object))
            return typeof(UntypedRules);
        if (type == typeof(Type))
            return typeof(TypeRules);
        if (type == typeof(PyObject))
            return typeof(HandleRules);
        if (type == typeof(IEnumerator))
            return typeof(RoutineRules);
        if (type == typeof(Vector3) || type == typeof(Quaternion))
            return typeof(MathsRules<>).MakeGenericType(type);
        if (type.IsEnum)
            return typeof(EnumRules<>).MakeGenericType(type);
        if (type.IsSubclassOf(typeof(Delegate)))
            return typeof(DelegateRules<>).MakeGenericType(type);
        if (type.IsSZArray)
            return typeof(ArrayRules<>).MakeGenericType(type.GetElementType()!);
        if (type.IsGenericType && ForGeneric(type, type.GetGenericTypeDefinition(), type.GetGenericArguments()) is { } rules)
            return rules;
        return (type.IsValueType ? typeof(StructRules<>) : typeof(ObjectRules<>)).MakeGenericType(type);
    }

    static Type? ForGeneric(Type type, Type shape, Type[] parts) =>
        shape == typeof(Nullable<>) ? typeof(NullableRules<>).MakeGenericType(parts)
        : type.IsAssignableTo(typeof(ITuple)) ? typeof(TupleRules<>).MakeGenericType(type)
        : parts.Length == 1
        && (
            shape == typeof(HashSet<>) || shape == typeof(Queue<>) || type.IsAssignableFrom(typeof(List<>).MakeGenericType(parts))
        )
            ? typeof(ListRules<,>).MakeGenericType(type, parts[0])
        : parts.Length == 2 && type.IsAssignableFrom(typeof(Dictionary<,>).MakeGenericType(parts))
            ? typeof(DictionaryRules<,,>).MakeGenericType(type, parts[0], parts[1])
        : null;
}
