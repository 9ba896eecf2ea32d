namespace Bindings.Model;

/// <summary>
/// How values of one C# type cross: the shortest expression for each direction. "{0}" stands for the value.
/// </summary>
sealed class Conversion
{
    public Conversion(string? read, string write, string? fits = null) => (Read, Write, Fits) = (read, write, fits);

    /// <summary>From a Python value, never None where <see cref="NoneIsNull"/>; null for types that are results only.</summary>
    public string? Read { get; }

    public string Write { get; }

    /// <summary>Whether a Python value can be read, for choosing an overload; "exact" is in scope. Null: always.</summary>
    public string? Fits { get; }

    /// <summary>Whether None is read as null.</summary>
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
