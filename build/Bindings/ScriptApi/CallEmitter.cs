using Bindings.Model;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.ScriptApi;

/// <summary>Writes the code that calls an overload with a certain number of arguments if the arguments match.</summary>
static class CallEmitter
{
    public const string WithoutArguments = "if (n == 0) ";

    /// <summary>Returns the argument counts that an overload accepts. Parameters with default values can be omitted.</summary>
    public static IEnumerable<int> GetArgumentCounts(Overload overload)
    {
        int required = overload.Parameters.Count(parameter => parameter.DefaultExpression is null);
        return Enumerable.Range(required, overload.Parameters.Count - required + 1);
    }

    /// <summary>Returns the condition and the call for a method. The generated code must declare "self", "a" and "n".</summary>
    /// <param name="all">All overloads with the same name.</param>
    public static string GetCall(Overload overload, int count, string self, IReadOnlyList<Overload> all)
    {
        IMethodSymbol method = overload.Method;
        string type = method.ContainingType.ToDisplayString(Conversions.FullName);
        string arguments = GetArguments(overload, count);
        string call =
            method.IsExtensionMethod ? $"{type}.{method.Name}({self}{(arguments.Length > 0 ? ", " : "")}{arguments})"
            : method.IsStatic ? $"{type}.{method.Name.Escape()}({arguments})"
            : $"{self}.{method.Name.Escape()}({arguments})";
        return GetCondition(overload, count, all) + CallAndConvert(overload, count, call);
    }

    /// <summary>Returns the condition and the call for a constructor.</summary>
    public static string GetConstruction(Overload overload, int count, string type, IReadOnlyList<Overload> all) =>
        GetCondition(overload, count, all)
        + $"{{ Proxies.Attach(self, new {type}({GetArguments(overload, count)})); return 0; }}";

    /// <summary>
    /// Returns the condition and the call for an operator. The generated code must declare "left" and "right".
    /// </summary>
    public static string GetOperation(Overload overload, bool isComparison)
    {
        string token = SpecialMethods.FindOperator(overload.Method.Name)!.Value.Token;
        string[] names = ["left", "right"];
        var conditions = overload
            .Parameters.Select((parameter, i) => parameter.Conversion!.GetCondition(names[i]))
            .OfType<string>()
            .ToList();
        var values = overload.Parameters.Select((parameter, i) => parameter.Conversion!.GetReadExpression(names[i])).ToList();
        if (isComparison)
            return $"if (operation is PyComparison.Equal or PyComparison.NotEqual && {string.Join(" && ", conditions)}) "
                + $"return ToPython.Value(({values[0]} == {values[1]}) == (operation == PyComparison.Equal)).Pointer;";
        string result = values.Count == 1 ? $"{token}{values[0]}" : $"{values[0]} {token} {values[1]}";
        return $"if ({string.Join(" && ", conditions.DefaultIfEmpty("true"))}) return {overload.Result!.GetWriteExpression($"({result})")}.Pointer;";
    }

    static string GetCondition(Overload overload, int count, IReadOnlyList<Overload> all)
    {
        var conditions = overload
            .Parameters.Take(count)
            .Select(
                (parameter, i) =>
                    parameter.IsByReference ? null
                    : DependsOnItems(overload, i, all.Where(other => GetArgumentCounts(other).Contains(count)))
                        ? $"TypeTraits<{GetParameterSymbol(overload, i).Type.ToDisplayString(Conversions.FullName)}>.CheckItem(a[{i}])"
                    : parameter.Conversion!.GetCondition($"a[{i}]")
            );
        return $"if ({string.Join(" && ", conditions.OfType<string>().Prepend($"n == {count}"))}) ";
    }

    /// <summary>
    /// Determines whether the items of an array must be checked to select the overload. This is only necessary if another
    /// overload accepts an array of a different type at the same index.
    /// </summary>
    static bool DependsOnItems(Overload overload, int index, IEnumerable<Overload> others) =>
        GetParameterSymbol(overload, index).Type is IArrayTypeSymbol array
        && others.Any(other =>
            GetParameterSymbol(other, index).Type is IArrayTypeSymbol otherArray
            && !SymbolEqualityComparer.Default.Equals(array.ElementType, otherArray.ElementType)
        );

    static string GetArguments(Overload overload, int count) =>
        string.Join(", ", overload.Parameters.Select((parameter, i) => GetArgument(overload, parameter, i, i < count)));

    static string GetArgument(Overload overload, Parameter parameter, int index, bool isGiven)
    {
        if (parameter.IsByReference)
            return $"{GetKeyword(overload, index)} r{index}";
        return isGiven ? parameter.Conversion!.GetReadExpression($"a[{index}]") : parameter.DefaultExpression!;
    }

    static string GetKeyword(Overload overload, int index) =>
        GetParameterSymbol(overload, index).RefKind == RefKind.Out ? "out" : "ref";

    static IParameterSymbol GetParameterSymbol(Overload overload, int index) =>
        overload.Method.Parameters[overload.Method.IsExtensionMethod ? index + 1 : index];

    /// <summary>
    /// Returns the call and the conversion of its result. For a parameter by reference, the script passes a dict, which
    /// receives the new value.
    /// </summary>
    static string CallAndConvert(Overload overload, int count, string call)
    {
        string preparation = "",
            completion = "";
        for (int i = 0; i < count; i++)
        {
            if (!overload.Parameters[i].IsByReference)
                continue;
            string type = GetParameterSymbol(overload, i).Type.ToDisplayString(Conversions.FullName);
            string initializer = GetKeyword(overload, i) == "ref" ? $" = OutParameters.Read<{type}>(a[{i}])" : "";
            preparation += $"{type} r{i}{initializer}; ";
            completion += $"OutParameters.Write(a[{i}], {overload.Parameters[i].Conversion!.GetWriteExpression($"r{i}")}); ";
        }
        if (overload.Result is not { } result)
            return $"{{ {preparation}{call}; {completion}return ToPython.None.Pointer; }}";
        return preparation.Length == 0
            ? $"return {result.GetWriteExpression(call)}.Pointer;"
            : $"{{ {preparation}var result = {call}; {completion}return {result.GetWriteExpression("result")}.Pointer; }}";
    }

    /// <summary>Returns a name as C# code, with a leading "@" if the name is a keyword.</summary>
    public static string Escape(this string name) => SyntaxFacts.GetKeywordKind(name) == SyntaxKind.None ? name : "@" + name;

    public static ITypeSymbol GetValueType(this ScriptProperty property) => GetValueType(property.Member);

    /// <summary>
    /// Returns the type of a property or field. A property that never returns null but can be set to null counts as nullable.
    /// </summary>
    public static ITypeSymbol GetValueType(ISymbol member) =>
        member is not IPropertySymbol property ? ((IFieldSymbol)member).Type
        : AllowsNull(property) || (property.SetMethod is { } setter && AllowsNull(setter.Parameters.Last()))
            ? property.Type.WithNullableAnnotation(NullableAnnotation.Annotated)
        : property.Type;

    /// <summary>
    /// Determines whether a member has the attribute AllowNull. In a compiled assembly, the parameter of the setter has the
    /// attribute.
    /// </summary>
    static bool AllowsNull(ISymbol symbol) =>
        Attributes.Find(symbol, "System.Diagnostics.CodeAnalysis.AllowNullAttribute") is not null;
}
