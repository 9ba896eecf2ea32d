namespace Interpreter.Binding;

/// <summary>
/// Shows a member to scripts. C# parameter names become keywords, C# defaults stay defaults, overloads are tried in the order
/// in which they are written, those that fit without conversion first.
/// </summary>
/// <remarks>
/// For the hottest paths a special method can be an <c>[UnmanagedCallersOnly]</c> function in the interpreter's own shape; it
/// is then entered as it stands. Such a function must let no exception out. "__traverse__", "__clear__" and "__dealloc__" exist
/// only in this form.
/// </remarks>
/// <param name="name">
/// The name in scripts; without one, see <see cref="PyNaming"/>. Special methods are named as in Python: "__len__", "__eq__".
/// On a parameter, the keyword.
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
    /// The text of the TypeError for arguments that do not fit, in place of the layer's own. {0}, {1}, ... stand for the type
    /// names of the arguments given.
    /// </summary>
    public string? Misfit { get; init; }

    /// <summary>
    /// The same only for an argument that is not of the marked type its parameter needs; a wrong number of arguments or a text
    /// where a number belongs keeps the layer's text.
    /// </summary>
    public string? WrongObject { get; init; }

    /// <summary>No keywords: names of arguments are refused.</summary>
    public bool Positional { get; init; }
}
