using Bindings.Model;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.ScriptApi;

/// <summary>Writes the code that calls an overload with a certain number of arguments if the arguments match.</summary>
static class CallEmitter
{
    public const string WithoutArguments = "if (n == 0) ";

    /// <summary>Returns the argument counts that an overload accepts. Parameters with default values can be omitted.</summary>
    public static IEnumerable<int> Counts(Overload overload)
    {
        int required = overload.Parameters.Count(parameter => parameter.Default is null);
        return Enumerable.Range(required, overload.Parameters.Count - required + 1);
    }

    /// <summary>Returns the condition and the call for a method. The generated code must declare "self", "a" and "n".</summary>
    /// <param name="all">All overloads with the same name.</param>
    public static string Case(Overload overload, int count, string self, IReadOnlyList<Overload> all)
    {
        IMethodSymbol method = overload.Method;
        string type = method.ContainingType.ToDisplayString(Conversions.FullName);
        string arguments = Arguments(overload, count);
        string call =
            method.IsExtensionMethod ? $"{type}.{method.Name}({self}{(arguments.Length > 0 ? ", " : "")}{arguments})"
            : method.IsStatic ? $"{type}.{method.Name.Escaped()}({arguments})"
            : $"{self}.{method.Name.Escaped()}({arguments})";
        return Condition(overload, count, all) + Answer(overload, count, call);
    }

    /// <summary>Returns the condition and the call for a constructor.</summary>
    public static string Creation(Overload overload, int count, string type, IReadOnlyList<Overload> all) =>
        Condition(overload, count, all) + $"{{ Proxies.Attach(self, new {type}({Arguments(overload, count)})); return 0; }}";

    /// <summary>
    /// Returns the condition and the call for an operator. The generated code must declare "left" and "right".
    /// </summary>
    public static string Operation(Overload overload, bool compares)
    {
        string token = SpecialMethods.OfOperator(overload.Method.Name)!.Value.Token;
        string[] names = ["left", "right"];
        var tests = overload
            .Parameters.Select((parameter, i) => parameter.Conversion!.FitsTo(names[i]))
            .OfType<string>()
            .ToList();
        var values = overload.Parameters.Select((parameter, i) => parameter.Conversion!.ReadFrom(names[i])).ToList();
        if (compares)
            return $"if (operation is PyComparison.Equal or PyComparison.NotEqual && {string.Join(" && ", tests)}) "
                + $"return ToPython.Value(({values[0]} == {values[1]}) == (operation == PyComparison.Equal)).Pointer;";
        string result = values.Count == 1 ? $"{token}{values[0]}" : $"{values[0]} {token} {values[1]}";
        return $"if ({string.Join(" && ", tests.DefaultIfEmpty("true"))}) return {overload.Result!.WriteFrom($"({result})")}.Pointer;";
    }

    static string Condition(Overload overload, int count, IReadOnlyList<Overload> all)
    {
        var tests = overload
            .Parameters.Take(count)
            .Select(
                (parameter, i) =>
                    parameter.ByReference ? null
                    : IsToldByItems(overload, i, all.Where(other => Counts(other).Contains(count)))
                        ? $"TypeTraits<{Symbol(overload, i).Type.ToDisplayString(Conversions.FullName)}>.CheckInside(a[{i}])"
                    : parameter.Conversion!.FitsTo($"a[{i}]")
            );
        return $"if ({string.Join(" && ", tests.OfType<string>().Prepend($"n == {count}"))}) ";
    }

    /// <summary>
    /// Determines whether the items of an array must be checked to select the overload. This is only necessary if another
    /// overload accepts an array of a different type at the same index.
    /// </summary>
    static bool IsToldByItems(Overload overload, int index, IEnumerable<Overload> others) =>
        Symbol(overload, index).Type is IArrayTypeSymbol array
        && others.Any(other =>
            Symbol(other, index).Type is IArrayTypeSymbol otherArray
            && !SymbolEqualityComparer.Default.Equals(array.ElementType, otherArray.ElementType)
        );

    static string Arguments(Overload overload, int count) =>
        string.Join(", ", overload.Parameters.Select((parameter, i) => Argument(overload, parameter, i, i < count)));

    static string Argument(Overload overload, Parameter parameter, int index, bool isGiven)
    {
        if (parameter.ByReference)
            return $"{Keyword(overload, index)} r{index}";
        return isGiven ? parameter.Conversion!.ReadFrom($"a[{index}]") : parameter.Default!;
    }

    static string Keyword(Overload overload, int index) => Symbol(overload, index).RefKind == RefKind.Out ? "out" : "ref";

    static IParameterSymbol Symbol(Overload overload, int index) =>
        overload.Method.Parameters[overload.Method.IsExtensionMethod ? index + 1 : index];

    /// <summary>
    /// Returns the call and the conversion of its result. For a parameter by reference, the script passes a dict, which
    /// receives the new value.
    /// </summary>
    static string Answer(Overload overload, int count, string call)
    {
        string before = "",
            after = "";
        for (int i = 0; i < count; i++)
        {
            if (!overload.Parameters[i].ByReference)
                continue;
            string type = Symbol(overload, i).Type.ToDisplayString(Conversions.FullName);
            string start = Keyword(overload, i) == "ref" ? $" = OutParameters.Read<{type}>(a[{i}])" : "";
            before += $"{type} r{i}{start}; ";
            after += $"OutParameters.Write(a[{i}], {overload.Parameters[i].Conversion!.WriteFrom($"r{i}")}); ";
        }
        if (overload.Result is not { } result)
            return $"{{ {before}{call}; {after}return ToPython.None.Pointer; }}";
        return before.Length == 0
            ? $"return {result.WriteFrom(call)}.Pointer;"
            : $"{{ {before}var result = {call}; {after}return {result.WriteFrom("result")}.Pointer; }}";
    }

    /// <summary>Returns a name as C# code, with a leading "@" if the name is a keyword.</summary>
    public static string Escaped(this string name) => SyntaxFacts.GetKeywordKind(name) == SyntaxKind.None ? name : "@" + name;

    public static ITypeSymbol Type(this Property property) => TypeOf(property.Member);

    /// <summary>
    /// Returns the type of a property or field. A property that never returns null but can be set to null counts as nullable.
    /// </summary>
    public static ITypeSymbol TypeOf(ISymbol member) =>
        member is not IPropertySymbol property ? ((IFieldSymbol)member).Type
        : TakesNull(property) || (property.SetMethod is { } setter && TakesNull(setter.Parameters.Last()))
            ? property.Type.WithNullableAnnotation(NullableAnnotation.Annotated)
        : property.Type;

    /// <summary>
    /// Determines whether a member has the attribute AllowNull. In a compiled assembly, the parameter of the setter has the
    /// attribute.
    /// </summary>
    static bool TakesNull(ISymbol symbol) =>
        Attributes.Find(symbol, "System.Diagnostics.CodeAnalysis.AllowNullAttribute") is not null;
}
