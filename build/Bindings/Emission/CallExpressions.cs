using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Writes the C# expression that calls a method with arguments from scripts.</summary>
static class CallExpressions
{
    /// <param name="target">The expression for the object of an instance method.</param>
    /// <param name="arguments">The name of the array variable with the arguments. Omitted arguments are null.</param>
    public static string Call(Overload overload, string target, string arguments)
    {
        var values = overload.Parameters.Select((parameter, index) => Argument(parameter, $"{arguments}[{index}]")).ToList();
        if (overload.HasReceiver)
            values.Insert(0, "new BorrowedRef(self)");
        IMethodSymbol method = overload.Method;
        string type = method.ContainingType.ToDisplayString(Conversions.FullName);
        if (method.MethodKind == MethodKind.Constructor)
            return $"new {type}({string.Join(", ", values)})";
        if (SpecialMethods.FindOperator(method.Name) is var (_, token))
            return values.Count == 1 ? $"{token}{values[0]}" : $"({values[0]} {token} {values[1]})";
        if (method.AssociatedSymbol is IPropertySymbol property)
            return $"{(method.IsStatic ? type : target)}.{property.Name}";
        return $"{(method.IsStatic ? type : target)}.{method.Name}({string.Join(", ", values)})";
    }

    static string Argument(Parameter parameter, string value)
    {
        if (parameter.Conversion is not { } conversion)
            return "all";
        string expression = conversion.GetReadExpression(value);
        if (parameter.IsByReference)
            return "ref " + expression;
        return parameter.DefaultExpression is null
            ? expression
            : $"{value}.IsNull ? {parameter.DefaultExpression} : {expression}";
    }

    /// <summary>
    /// Returns the condition under which an overload accepts the arguments. The generated code must declare the variable
    /// "exact".
    /// </summary>
    public static string GetCondition(Overload overload, string arguments)
    {
        var conditions = overload
            .Parameters.Select(
                (parameter, index) =>
                {
                    string value = $"{arguments}[{index}]";
                    string? condition = parameter.Conversion?.GetCondition(value);
                    return condition is null || parameter.DefaultExpression is null
                        ? condition
                        : $"({value}.IsNull || {condition})";
                }
            )
            .Where(condition => condition is not null);
        return string.Join(" && ", conditions.DefaultIfEmpty("true"));
    }

    /// <summary>
    /// Returns the parameter names in the format of PySignature, such as "width times=". Optional parameters end with "=".
    /// </summary>
    public static string GetParameterNames(Overload overload) =>
        string.Join(
            " ",
            overload.Parameters.Select(parameter => parameter.Name + (parameter.DefaultExpression is null ? "" : "="))
        );
}
