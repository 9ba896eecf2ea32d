using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Converts values of a C# type from and to Python. Calls in both directions, delegates and members of exported classes all use
/// this class. Generated code contains faster paths for simple values and objects.
/// </summary>
public static class TypeTraits<T>
{
    static readonly PyConverter<T> converter = ValueConverters.Find<T>();

    /// <summary>Returns whether an argument can be converted to the type.</summary>
    public static bool Check(BorrowedRef value) => converter.Matches(value, exact: false);

    /// <summary>
    /// Returns whether an item of a list, dict or tuple can be converted to the type. Here, None is always valid, but an int is
    /// not accepted as a float.
    /// </summary>
    public static bool CheckItem(BorrowedRef value) => value == Builtins.None || converter.Matches(value, exact: true);

    /// <exception cref="PyTypeMismatchException">The value has another type.</exception>
    public static T As(BorrowedRef value)
    {
        // The compiler keeps only the line that belongs to T.
        if (typeof(T) == typeof(int))
            return (T)(object)FromPython.Int32(value);
        if (typeof(T) == typeof(float))
            return (T)(object)FromPython.Single(value);
        if (typeof(T) == typeof(bool))
            return (T)(object)FromPython.Boolean(value);
        return converter.Read(value);
    }

    /// <summary>Converts an item of a list, dict or tuple.</summary>
    public static T AsItem(BorrowedRef value) => value == Builtins.None ? NoneValue : converter.Read(value);

    /// <summary>Gets the value for None in containers and as a return value of scripts: null, 0 or an empty container.</summary>
    public static T NoneValue => converter is IContainerConverter<T> container ? container.Empty : default!;

    /// <exception cref="NotSupportedException">The value cannot be passed to scripts.</exception>
    public static NewRef From(T value)
    {
        if (typeof(T) == typeof(int))
            return ToPython.Value((int)(object)value!);
        if (typeof(T) == typeof(float))
            return ToPython.Value((double)(float)(object)value!);
        if (typeof(T) == typeof(uint))
            return ToPython.Value((long)(uint)(object)value!);
        return value is null ? ToPython.None : converter.Write(value);
    }
}

/// <summary>Converts values of a C# type that is only known at run time.</summary>
abstract class TypeTraits
{
    static readonly Dictionary<Type, TypeTraits> cache = [];

    public static TypeTraits Of(Type type)
    {
        if (!cache.TryGetValue(type, out TypeTraits? traits))
            cache.Add(type, traits = (TypeTraits)Activator.CreateInstance(typeof(RuntimeTypeTraits<>).MakeGenericType(type))!);
        return traits;
    }

    public abstract bool Check(BorrowedRef value);

    public abstract object? As(BorrowedRef value);

    public abstract bool CheckItem(BorrowedRef value);

    public abstract object? AsItem(BorrowedRef value);

    public abstract NewRef From(object? value);

    sealed class RuntimeTypeTraits<T> : TypeTraits
    {
        public override bool Check(BorrowedRef value) => TypeTraits<T>.Check(value);

        public override object? As(BorrowedRef value) => TypeTraits<T>.As(value);

        public override bool CheckItem(BorrowedRef value) => TypeTraits<T>.CheckItem(value);

        public override object? AsItem(BorrowedRef value) => TypeTraits<T>.AsItem(value);

        public override NewRef From(object? value) => TypeTraits<T>.From((T)value!);
    }
}
