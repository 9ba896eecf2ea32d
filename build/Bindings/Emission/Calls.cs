using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Writes the C# expression that calls a method with arguments from scripts.</summary>
static class Calls
{
    /// <param name="target">The expression for the object of an instance method.</param>
    /// <param name="arguments">The name of the array variable with the arguments. Omitted arguments are null.</param>
    public static string Call(Overload overload, string target, string arguments)
    {
        var values = overload.Parameters.Select((parameter, index) => Argument(parameter, $"{arguments}[{index}]")).ToList();
        if (overload.TakesReceiver)
            values.Insert(0, "new BorrowedRef(self)");
        IMethodSymbol method = overload.Method;
        string type = method.ContainingType.ToDisplayString(Conversions.FullName);
        if (method.MethodKind == MethodKind.Constructor)
            return $"new {type}({string.Join(", ", values)})";
        if (SpecialMethods.OfOperator(method.Name) is var (_, token))
            return values.Count == 1 ? $"{token}{values[0]}" : $"({values[0]} {token} {values[1]})";
        if (method.AssociatedSymbol is IPropertySymbol property)
            return $"{(method.IsStatic ? type : target)}.{property.Name}";
        return $"{(method.IsStatic ? type : target)}.{method.Name}({string.Join(", ", values)})";
    }

    static string Argument(Parameter parameter, string value)
    {
        if (parameter.Conversion is not { } conversion)
            return "all";
        string read = conversion.ReadFrom(value);
        if (parameter.ByReference)
            return "ref " + read;
        return parameter.Default is null ? read : $"{value}.IsNull ? {parameter.Default} : {read}";
    }

    /// <summary>
    /// Returns the condition under which an overload accepts the arguments. The generated code must declare the variable
    /// "exact".
    /// </summary>
    public static string Fits(Overload overload, string arguments)
    {
        var conditions = overload
            .Parameters.Select(
                (parameter, index) =>
                {
                    string value = $"{arguments}[{index}]";
                    string? fits = parameter.Conversion?.FitsTo(value);
                    return fits is null || parameter.Default is null ? fits : $"({value}.IsNull || {fits})";
                }
            )
            .Where(condition => condition is not null);
        return string.Join(" && ", conditions.DefaultIfEmpty("true"));
    }

    /// <summary>
    /// Returns the parameter names in the format of PySignature, such as "width times=". Optional parameters end with "=".
    /// </summary>
    public static string Signature(Overload overload) =>
        string.Join(" ", overload.Parameters.Select(parameter => parameter.Name + (parameter.Default is null ? "" : "=")));
}
