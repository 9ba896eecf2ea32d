namespace Interpreter.Binding;

/// <summary>
/// Exports a member to scripts. Parameter names become keywords, and default values are kept. Overloads are tried in declaration
/// order, first for an exact match, then with conversions.
/// </summary>
/// <remarks>
/// For performance, a special method can be an <c>[UnmanagedCallersOnly]</c> function with the signature of the C API. It is
/// called directly and must not throw exceptions. "__traverse__", "__clear__" and "__dealloc__" are only supported in this form.
/// </remarks>
/// <param name="name">
/// The name in scripts. The default follows <see cref="PyNaming"/>. Special methods have their Python names: "__len__", "__eq__".
/// On a parameter, the name of the keyword.
/// </param>
[AttributeUsage(
    AttributeTargets.Constructor
        | AttributeTargets.Method
        | AttributeTargets.Property
        | AttributeTargets.Field
        | AttributeTargets.Parameter
)]
public sealed class PyAttribute(string? name = null) : Attribute
{
    public string? Name { get; } = name;
    public string? Doc { get; init; }

    /// <summary>
    /// Gets the text of the TypeError for arguments that do not match and, in methods, for numbers out of range. Methods with
    /// this text accept no keyword arguments. {0}, {1}, ... are replaced by the type names of the arguments.
    /// </summary>
    public string? MismatchMessage { get; init; }

    /// <summary>
    /// Gets the text of the TypeError for an argument that is not an object of the required exported class. Other errors, such
    /// as a wrong number of arguments, use <see cref="MismatchMessage"/> or the default text.
    /// </summary>
    public string? WrongObjectMessage { get; init; }

    /// <summary>
    /// Gets whether arguments can only be passed by position. This always applies to methods with a
    /// <see cref="MismatchMessage"/>.
    /// </summary>
    public bool PositionalOnly { get; init; }
}
