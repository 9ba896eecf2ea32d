using System.Reflection;

namespace Interpreter.Binding;

/// <summary>
/// Finds or creates the converter of a type: a built-in one, a registered one, or a generic one for enums, collections and the
/// like.
/// </summary>
static class PyConverters
{
    static readonly Dictionary<Type, Type> declared = [];
    static readonly HashSet<Assembly> searched = [];

    internal static PyConverter<T> Find<T>() =>
        (PyConverter<T>)(
            ScalarConverters.Find(typeof(T))
            ?? Activator.CreateInstance(
                FindDeclared(typeof(T))
                    ?? ForShape(typeof(T))
                    ?? throw new NotSupportedException($"Values of {typeof(T)} cannot be converted to or from Python values.")
            )!
        );

    static Type? ForShape(Type type)
    {
        if (type.IsEnum)
            return typeof(EnumConverter<>).MakeGenericType(type);
        if (typeof(PyObject).IsAssignableFrom(type))
            return typeof(HandleConverter<>).MakeGenericType(type);
        if (typeof(IPyDeclared).IsAssignableFrom(type))
            return (type.IsValueType ? typeof(StructConverter<>) : typeof(InstanceConverter<>)).MakeGenericType(type);
        if (type.IsSZArray)
            return typeof(SequenceConverter<,>).MakeGenericType(type, type.GetElementType()!);
        if (!type.IsGenericType)
            return null;
        Type shape = type.GetGenericTypeDefinition();
        Type[] parts = type.GetGenericArguments();
        if (shape == typeof(Nullable<>))
            return typeof(NullableConverter<>).MakeGenericType(parts);
        if (shape == typeof(ValueTuple<,>))
            return typeof(PairConverter<,>).MakeGenericType(parts);
        if (shape == typeof(ValueTuple<,,>))
            return typeof(TripleConverter<,,>).MakeGenericType(parts);
        if (shape == typeof(List<>) || shape == typeof(IReadOnlyList<>) || shape == typeof(IEnumerable<>))
            return typeof(SequenceConverter<,>).MakeGenericType(type, parts[0]);
        if (shape == typeof(IEnumerator<>))
            return typeof(IteratorConverter<>).MakeGenericType(parts);
        if (shape == typeof(Dictionary<,>) || shape == typeof(IReadOnlyDictionary<,>))
            return typeof(DictionaryConverter<,,>).MakeGenericType(type, parts[0], parts[1]);
        return null;
    }

    static Type? FindDeclared(Type type)
    {
        foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
        {
            if (!searched.Add(assembly))
                continue;
            foreach (PyConverterAttribute attribute in assembly.GetCustomAttributes<PyConverterAttribute>())
                declared[ConvertedBy(attribute.Converter)] = attribute.Converter;
        }
        return declared.GetValueOrDefault(type);
    }

    static Type ConvertedBy(Type converter)
    {
        for (Type? type = converter; type is not null; type = type.BaseType)
            if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(PyConverter<>))
                return type.GetGenericArguments()[0];
        throw new NotSupportedException($"{converter} is declared as a converter but does not derive from PyConverter.");
    }
}
