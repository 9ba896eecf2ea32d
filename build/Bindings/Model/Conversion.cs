namespace Bindings.Model;

/// <summary>The C# expressions that convert values of a type from and to Python. "{0}" represents the value.</summary>
sealed class Conversion
{
    public Conversion(string? expression, string write, string? condition = null) =>
        (Read, Write, Condition) = (expression, write, condition);

    /// <summary>
    /// Gets the expression that converts a Python value, or null for types that are only allowed as results. It does not handle
    /// None if <see cref="IsNullable"/> is set.
    /// </summary>
    public string? Read { get; }

    public string Write { get; }

    /// <summary>
    /// Gets the condition under which a Python value can be converted, or null if no check is needed. It is used to select
    /// overloads and requires the variable "exact".
    /// </summary>
    public string? Condition { get; }

    /// <summary>Gets whether None is converted to null.</summary>
    public bool IsNullable { get; private set; }

    public Conversion AsNullable() => new(Read, Write, Condition) { IsNullable = true };

    public string GetReadExpression(string value)
    {
        string expression = string.Format(Read!, value);
        return IsNullable ? $"({value} == Builtins.None ? null : {expression})" : expression;
    }

    public string GetWriteExpression(string value) => string.Format(Write, value);

    public string? GetCondition(string value)
    {
        if (Condition is null)
            return null;
        string condition = string.Format(Condition, value);
        return IsNullable ? $"({value} == Builtins.None || {condition})" : condition;
    }
}
