using System.Collections;
using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;

namespace ScriptHost;

/// <summary>
/// Finds the converter of a type. Simple types have predefined converters; for other types, the generic converter is selected by
/// the kind of type.
/// </summary>
static class ValueConverters
{
    internal static PyConverter<T> Find<T>() =>
        (PyConverter<T>)(PrimitiveConverters.Find(typeof(T)) ?? Activator.CreateInstance(GetConverterType(typeof(T)))!);

    static Type GetConverterType(Type type)
    {
        if (type == typeof(object))
            return typeof(UntypedConverter);
        if (type == typeof(Type))
            return typeof(TypeConverter);
        if (type == typeof(PyObject))
            return typeof(HandleConverter);
        if (type == typeof(IEnumerator))
            return typeof(RoutineConverter);
        if (type == typeof(Vector3) || type == typeof(Quaternion))
            return typeof(MathConverter<>).MakeGenericType(type);
        if (type.IsEnum)
            return typeof(EnumConverter<>).MakeGenericType(type);
        if (type.IsSubclassOf(typeof(Delegate)))
            return typeof(DelegateConverter<>).MakeGenericType(type);
        if (type.IsSZArray)
            return typeof(ArrayConverter<>).MakeGenericType(type.GetElementType()!);
        if (
            type.IsGenericType
            && GetGenericConverterType(type, type.GetGenericTypeDefinition(), type.GetGenericArguments()) is { } converterType
        )
            return converterType;
        return (type.IsValueType ? typeof(StructProxyConverter<>) : typeof(ProxyConverter<>)).MakeGenericType(type);
    }

    static Type? GetGenericConverterType(Type type, Type definition, Type[] typeArguments) =>
        definition == typeof(Nullable<>) ? typeof(NullableConverter<>).MakeGenericType(typeArguments)
        : type.IsAssignableTo(typeof(ITuple)) ? typeof(TupleConverter<>).MakeGenericType(type)
        : typeArguments.Length == 1
        && (
            definition == typeof(HashSet<>)
            || definition == typeof(Queue<>)
            || type.IsAssignableFrom(typeof(List<>).MakeGenericType(typeArguments))
        )
            ? typeof(ListConverter<,>).MakeGenericType(type, typeArguments[0])
        : typeArguments.Length == 2 && type.IsAssignableFrom(typeof(Dictionary<,>).MakeGenericType(typeArguments))
            ? typeof(DictionaryConverter<,,>).MakeGenericType(type, typeArguments[0], typeArguments[1])
        : null;
}
