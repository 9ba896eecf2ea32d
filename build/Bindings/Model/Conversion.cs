namespace Bindings.Model;

/// <summary>The C# expressions that convert values of a type from and to Python. "{0}" represents the value.</summary>
sealed class Conversion
{
    public Conversion(string? read, string write, string? fits = null) => (Read, Write, Fits) = (read, write, fits);

    /// <summary>
    /// Gets the expression that converts a Python value, or null for types that are only allowed as results. It does not handle
    /// None if <see cref="NoneIsNull"/> is set.
    /// </summary>
    public string? Read { get; }

    public string Write { get; }

    /// <summary>
    /// Gets the condition under which a Python value can be converted, or null if no check is needed. It is used to select
    /// overloads and requires the variable "exact".
    /// </summary>
    public string? Fits { get; }

    /// <summary>Gets whether None is converted to null.</summary>
    public bool NoneIsNull { get; private set; }

    public Conversion Nullable() => new(Read, Write, Fits) { NoneIsNull = true };

    public string ReadFrom(string value)
    {
        string read = string.Format(Read!, value);
        return NoneIsNull ? $"({value} == Known.None ? null : {read})" : read;
    }

    public string WriteFrom(string value) => string.Format(Write, value);

    public string? FitsTo(string value)
    {
        if (Fits is null)
            return null;
        string fits = string.Format(Fits, value);
        return NoneIsNull ? $"({value} == Known.None || {fits})" : fits;
    }
}
