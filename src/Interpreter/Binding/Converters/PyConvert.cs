using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The base class for converters between a C# type and Python. For a type without a <see cref="PyTypeAttribute"/>, derive a
/// converter and declare it with <see cref="PyConverterAttribute"/>.
/// </summary>
public abstract class PyConverter<T>
{
    /// <summary>
    /// Returns whether an argument can be passed to a parameter of this type. Overloads are first tested for an exact match, then
    /// for a match by conversion, such as an int for a float.
    /// </summary>
    public abstract bool Matches(BorrowedRef value, bool exact);

    /// <exception cref="PyTypeMismatchException">The value has another type.</exception>
    public abstract T Read(BorrowedRef value);

    public abstract NewRef Write(T value);
}

/// <summary>
/// Converts values of any supported type. The converter is stored in a static readonly field, so the JIT compiler can call it
/// directly.
/// </summary>
public static class PyConvert<T>
{
    static readonly PyConverter<T> converter = PyConverters.Find<T>();

    public static bool Matches(BorrowedRef value, bool exact) => converter.Matches(value, exact);

    public static T Read(BorrowedRef value) => converter.Read(value);

    public static NewRef Write(T value) => converter.Write(value);
}

/// <summary>
/// Registers a <see cref="PyConverter{T}"/> for all assemblies: <c>[assembly: PyConverter(typeof(EndpointConverter))]</c>
/// </summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class PyConverterAttribute(Type converter) : Attribute
{
    public Type Converter { get; } = converter;
}
