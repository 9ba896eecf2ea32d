using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// How values of one C# type cross to Python and back. Write one for a type of your own that has no
/// <see cref="PyTypeAttribute"/>, and declare it with <see cref="PyConverterAttribute"/>.
/// </summary>
public abstract class PyConverter<T>
{
    /// <summary>
    /// Whether an argument fits where this type is declared. Overloads are first asked for an exact fit, then for one that
    /// converts, such as an int where a float is declared.
    /// </summary>
    public abstract bool Fits(BorrowedRef value, bool exact);

    /// <exception cref="PyMisfit">The value is of another kind.</exception>
    public abstract T Read(BorrowedRef value);

    public abstract NewRef Write(T value);
}

/// <summary>
/// Converts any type that has a way to Python. The converter is found at the first use and then a constant to the compiler,
/// so that calls through here cost as much as direct ones.
/// </summary>
public static class PyConvert<T>
{
    static readonly PyConverter<T> converter = PyConverters.Find<T>();

    public static bool Fits(BorrowedRef value, bool exact) => converter.Fits(value, exact);

    public static T Read(BorrowedRef value) => converter.Read(value);

    public static NewRef Write(T value) => converter.Write(value);
}

/// <summary>
/// Declares a <see cref="PyConverter{T}"/> once for the assembly and all that use it:
/// <c>[assembly: PyConverter(typeof(EndpointConverter))]</c>
/// </summary>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class PyConverterAttribute(Type converter) : Attribute
{
    public Type Converter { get; } = converter;
}
