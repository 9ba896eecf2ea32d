using System.Globalization;
using Bindings.Model;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Emission;

/// <summary>
/// Formats the signatures of functions in Python syntax, such as "(host: str, port: int = 80)". Help texts and errors for wrong
/// arguments contain them.
/// </summary>
static class SignatureText
{
    /// <summary>Returns the signatures of all overloads in one line, without the function name.</summary>
    public static string GetParameterLists(ScriptFunction function) =>
        string.Join(" or ", function.Overloads.Select(FormatParameters).Distinct());

    /// <summary>Returns one line per overload, with the function name and the return type.</summary>
    public static string GetSignatures(IEnumerable<Overload> overloads, string name) =>
        string.Join("\n", overloads.Select(overload => name + FormatParameters(overload) + FormatResult(overload)).Distinct());

    /// <summary>Returns the documentation string of a function or method.</summary>
    public static string? GetDocumentation(ScriptFunction function) =>
        GetDocumentation(function, function.Name, function.Doc, function.IsStatic ? null : "$self");

    /// <summary>
    /// Returns a documentation string in the format of the interpreter: the signature for inspect and help is in front of the
    /// text. If Python cannot express the signature because of overloads or default values that are not literals, the text is
    /// followed by all signatures.
    /// </summary>
    /// <param name="name">The name of the function, or the name of the type for its constructor.</param>
    /// <param name="receiver">"$self" for a method, otherwise null.</param>
    public static string? GetDocumentation(ScriptFunction function, string name, string? text, string? receiver = null)
    {
        if (function.Overloads[0].TakesRawArguments)
            return text;
        Overload overload = function.Overloads[0];
        var parameters = overload.Parameters.Zip(GetParameterSymbols(overload), FormatParameter).ToList();
        if (function.Overloads.Count > 1 || parameters.Any(parameter => parameter.EndsWith("...")))
            return (text is null ? "" : text + "\n\n") + GetSignatures(function.Overloads, name);
        if (receiver is not null)
            parameters.Insert(0, receiver);
        if (function.IsPositionalOnly && parameters.Count > 0)
            parameters.Add("/");
        return $"{name}({string.Join(", ", parameters)})\n--\n\n{text}";
    }

    static string FormatParameter(Parameter parameter, IParameterSymbol symbol)
    {
        string name = keywords.Contains(parameter.Name) ? parameter.Name + "_" : parameter.Name;
        return parameter.DefaultExpression is null ? name
            : symbol.Type.TypeKind == TypeKind.Enum ? name + "=..."
            : $"{name}={FormatDefault(symbol)}";
    }

    /// <summary>The Python keywords that are valid names in C#.</summary>
    static readonly string[] keywords = ["and", "def", "del", "from", "global", "import", "lambda", "not", "or", "pass", "with"];

    static string FormatResult(Overload overload) =>
        overload.Result is not null && TypeAnnotations.Get(overload.Method.ReturnType) is { } annotation
            ? " -> " + annotation
            : "";

    static string FormatParameters(Overload overload) =>
        $"({string.Join(", ", overload.Parameters.Zip(GetParameterSymbols(overload), FormatAnnotatedParameter))})";

    /// <summary>Returns the C# parameters that receive arguments, without the object on which the method is called.</summary>
    static IEnumerable<IParameterSymbol> GetParameterSymbols(Overload overload) =>
        overload.Method.Parameters.Skip(overload.HasReceiver || overload.Method.IsExtensionMethod ? 1 : 0);

    static string FormatAnnotatedParameter(Parameter parameter, IParameterSymbol symbol)
    {
        string? annotation = TypeAnnotations.Get(symbol.Type);
        // Methods of native types change the value of the script directly. For other methods, the script passes a dict.
        if (parameter.IsByReference && Attributes.Find(symbol.ContainingType, Attributes.Type) is null)
            annotation = $"{{\"out\": {annotation}}}";
        string type = annotation is null ? "" : ": " + annotation;
        return parameter.Name + type + (parameter.DefaultExpression is null ? "" : " = " + FormatDefault(symbol));
    }

    static string FormatDefault(IParameterSymbol parameter) =>
        parameter.ExplicitDefaultValue switch
        {
            null => parameter.Type.IsValueType ? "..." : "None",
            bool boolean => boolean ? "True" : "False",
            string text => SymbolDisplay.FormatLiteral(text, quote: true),
            float.PositiveInfinity or double.PositiveInfinity => "...",
            var number when parameter.Type.TypeKind == TypeKind.Enum => FormatEnumMember(parameter.Type, number),
            var number => Convert.ToString(number, CultureInfo.InvariantCulture),
        };

    static string FormatEnumMember(ITypeSymbol type, object number) =>
        TypeAnnotations.Get(type) is not null
        && type.GetMembers().OfType<IFieldSymbol>().FirstOrDefault(member => Equals(member.ConstantValue, number)) is { } member
            ? $"{type.Name}.{member.Name}"
            : "...";
}
