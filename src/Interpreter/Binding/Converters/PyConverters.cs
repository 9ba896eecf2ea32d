/*
 * Chooses the converter object for a C# type. Find asks three sources in turn: the shared scalar
 * converters, the classes registered by assembly attributes, and the generic classes, which are
 * closed over the type by reflection. A registered converter therefore replaces a generic one, for
 * example for an enum, but not a scalar one. PyConvert calls Find from a static field initializer,
 * so the choice is kept for each T, and an exception thrown here reaches the caller as a
 * TypeInitializationException.
 */
using System.Reflection;

namespace Interpreter.Binding;

/// <summary>
/// Finds or creates the converter of a type: a built-in one, a registered one, or a generic one for enums, collections and the
/// like.
/// </summary>
static class PyConverters
{
    /// <summary>
    /// Keyed by the type that a converter handles, not by the converter class.
    /// </summary>
    static readonly Dictionary<Type, Type> registeredConverters = [];
    static readonly HashSet<Assembly> scannedAssemblies = [];

    internal static PyConverter<T> Find<T>() =>
        (PyConverter<T>)(
            ScalarConverters.Find(typeof(T))
            ?? Activator.CreateInstance(
                FindRegistered(typeof(T))
                    ?? GetGenericConverter(typeof(T))
                    ?? throw new NotSupportedException($"Values of {typeof(T)} cannot be converted to or from Python values.")
            )!
        );

    static Type? GetGenericConverter(Type type)
    {
        if (type.IsEnum)
            return typeof(EnumConverter<>).MakeGenericType(type);
        if (typeof(PyObject).IsAssignableFrom(type))
            return typeof(HandleConverter<>).MakeGenericType(type);
        if (typeof(IPyDeclared).IsAssignableFrom(type))
            return (type.IsValueType ? typeof(StructConverter<>) : typeof(InstanceConverter<>)).MakeGenericType(type);
        // Covers one-dimensional arrays only: int[] gives a SequenceConverter of int[] and int,
        // while int[,] ends at null. byte[] does not get here, because the scalar converters come
        // first.
        if (type.IsSZArray)
            return typeof(SequenceConverter<,>).MakeGenericType(type, type.GetElementType()!);
        if (!type.IsGenericType)
            return null;
        Type definition = type.GetGenericTypeDefinition();
        Type[] typeArguments = type.GetGenericArguments();
        if (definition == typeof(Nullable<>))
            return typeof(NullableConverter<>).MakeGenericType(typeArguments);
        if (definition == typeof(ValueTuple<,>))
            return typeof(PairConverter<,>).MakeGenericType(typeArguments);
        if (definition == typeof(ValueTuple<,,>))
            return typeof(TripleConverter<,,>).MakeGenericType(typeArguments);
        if (definition == typeof(List<>) || definition == typeof(IReadOnlyList<>) || definition == typeof(IEnumerable<>))
            return typeof(SequenceConverter<,>).MakeGenericType(type, typeArguments[0]);
        if (definition == typeof(IEnumerator<>))
            return typeof(IteratorConverter<>).MakeGenericType(typeArguments);
        if (definition == typeof(Dictionary<,>) || definition == typeof(IReadOnlyDictionary<,>))
            return typeof(DictionaryConverter<,,>).MakeGenericType(type, typeArguments[0], typeArguments[1]);
        return null;
    }

    static Type? FindRegistered(Type type)
    {
        // More assemblies can be loaded between two searches, so each search looks for new ones
        // and scans only those. If two converters handle the same type, the one scanned last
        // stays.
        foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
        {
            if (!scannedAssemblies.Add(assembly))
                continue;
            foreach (PyConverterAttribute attribute in assembly.GetCustomAttributes<PyConverterAttribute>())
                registeredConverters[GetConvertedType(attribute.Converter)] = attribute.Converter;
        }
        return registeredConverters.GetValueOrDefault(type);
    }

    static Type GetConvertedType(Type converter)
    {
        // Climbs the base classes, so a converter may also derive from PyConverter indirectly. The
        // type argument found there becomes the key.
        for (Type? type = converter; type is not null; type = type.BaseType)
            if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(PyConverter<>))
                return type.GetGenericArguments()[0];
        throw new NotSupportedException($"{converter} is declared as a converter but does not derive from PyConverter.");
    }
}
