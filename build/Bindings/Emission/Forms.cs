using System.Globalization;
using Bindings.Model;
using Bindings.ScriptApi;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Bindings.Emission;

/// <summary>
/// Puts into words what the overloads of a function take, as Python programs write it: "(host: str, port: int = 80)". Help texts
/// and the errors for arguments that do not fit are made of it.
/// </summary>
static class Forms
{
    /// <summary>All forms in one line.</summary>
    public static string Of(Function function) => string.Join(" or ", function.Overloads.Select(Parameters).Distinct());

    /// <summary>A line for each form, with the name and the result.</summary>
    public static string Lines(IEnumerable<Overload> overloads, string name) =>
        string.Join("\n", overloads.Select(overload => name + Parameters(overload) + Result(overload)).Distinct());

    /// <summary>
    /// A doc as the interpreter takes it: what inspect and help show as the signature stands ahead of the text. Where there can be
    /// none, because of overloads or defaults that are no literals, the forms are the text if there is no other.
    /// </summary>
    /// <param name="name">The function's name, or the type's for its constructor.</param>
    /// <param name="receiver">"$self" for a method.</param>
    public static string? Doc(Function function, string name, string? text, string? receiver = null)
    {
        if (function.Overloads[0].TakesAll)
            return text;
        Overload overload = function.Overloads[0];
        var parameters = overload.Parameters.Zip(Symbols(overload), Sign).ToList();
        if (function.Overloads.Count > 1 || parameters.Any(parameter => parameter.EndsWith("...")))
            return text ?? Lines(function.Overloads, name);
        if (receiver is not null)
            parameters.Insert(0, receiver);
        if (function.Positional && parameters.Count > 0)
            parameters.Add("/");
        return $"{name}({string.Join(", ", parameters)})\n--\n\n{text}";
    }

    static string Sign(Parameter parameter, IParameterSymbol symbol)
    {
        string name = keywords.Contains(parameter.Name) ? parameter.Name + "_" : parameter.Name;
        return parameter.Default is null ? name
            : symbol.Type.TypeKind == TypeKind.Enum ? name + "=..."
            : $"{name}={DefaultOf(symbol)}";
    }

    /// <summary>Those of Python that are names in C#.</summary>
    static readonly string[] keywords = ["and", "def", "del", "from", "global", "import", "lambda", "not", "or", "pass", "with"];

    static string Result(Overload overload) =>
        overload.Result is not null && WordFor(overload.Method.ReturnType) is { } word ? " -> " + word : "";

    static string Parameters(Overload overload) => $"({string.Join(", ", overload.Parameters.Zip(Symbols(overload), Describe))})";

    /// <summary>The C# parameters behind the arguments, without the object that a method is called on.</summary>
    static IEnumerable<IParameterSymbol> Symbols(Overload overload) =>
        overload.Method.Parameters.Skip(overload.TakesReceiver || overload.Method.IsExtensionMethod ? 1 : 0);

    static string Describe(Parameter parameter, IParameterSymbol symbol)
    {
        string? word = WordFor(symbol.Type);
        // Methods of native types change the script's own value; to others it hands a dict.
        if (parameter.ByReference && Attributes.Find(symbol.ContainingType, Attributes.Type) is null)
            word = $"{{\"out\": {word}}}";
        string type = word is null ? "" : ": " + word;
        return parameter.Name + type + (parameter.Default is null ? "" : " = " + DefaultOf(symbol));
    }

    static string DefaultOf(IParameterSymbol parameter) =>
        parameter.ExplicitDefaultValue switch
        {
            null => parameter.Type.IsValueType ? "..." : "None",
            bool yes => yes ? "True" : "False",
            string text => SymbolDisplay.FormatLiteral(text, quote: true),
            float.PositiveInfinity or double.PositiveInfinity => "...",
            var number when parameter.Type.TypeKind == TypeKind.Enum => MemberOf(parameter.Type, number),
            var number => Convert.ToString(number, CultureInfo.InvariantCulture),
        };

    static string MemberOf(ITypeSymbol type, object number) =>
        WordFor(type) is not null
        && type.GetMembers().OfType<IFieldSymbol>().FirstOrDefault(member => Equals(member.ConstantValue, number)) is { } member
            ? $"{type.Name}.{member.Name}"
            : "...";

    /// <summary>What scripts call a type; null for those that only their converter knows.</summary>
    public static string? WordFor(ITypeSymbol type)
    {
        string? word = Attributes.Find(type, Attributes.Type) is { } attribute
            ? attribute.Name().Split('.').Last()
            : PlainWordFor(type) ?? WordForParts(type);
        return word is not null && type is { IsReferenceType: true, NullableAnnotation: NullableAnnotation.Annotated }
            ? word + " | None"
            : word;
    }

    static string? PlainWordFor(ITypeSymbol type) =>
        type.SpecialType switch
        {
            SpecialType.System_String => "str",
            SpecialType.System_Boolean => "bool",
            SpecialType.System_Single or SpecialType.System_Double => "float",
            >= SpecialType.System_Char and <= SpecialType.System_UInt64 => "int",
            _ => null,
        };

    /// <summary>Lists, dictionaries, tuples and functions name what they are made of.</summary>
    static string? WordForParts(ITypeSymbol type)
    {
        if (type is IArrayTypeSymbol array)
            return array.ElementType.SpecialType == SpecialType.System_Byte ? "bytes" : $"list[{Join([array.ElementType])}]";
        if (type is not INamedTypeSymbol named)
            return null;
        if (Attributes.Find(type, Exports.Marker) is not null || sameInScripts.Contains(type.Name))
            return type.Name;
        if (named.DelegateInvokeMethod is { } signature)
            return $"function({Join(signature.Parameters.Select(parameter => parameter.Type))})";
        string parts = Join(named.TypeArguments);
        return named switch
        {
            { IsTupleType: true } => $"tuple[{parts}]",
            { OriginalDefinition.SpecialType: SpecialType.System_Nullable_T } => parts + " | None",
            { Name: "ReadOnlySpan" } when parts == "int" => "bytes",
            { Name: "PyFunction" } => "function",
            { TypeArguments.Length: 1 } => $"list[{parts}]",
            { TypeArguments.Length: 2 } => $"dict[{parts}]",
            { Name: "Type" } => "client class",
            _ => null,
        };
    }

    static readonly string[] sameInScripts = ["Vector3", "Quaternion"];

    static string Join(IEnumerable<ITypeSymbol> types) => string.Join(", ", types.Select(type => WordFor(type) ?? "object"));
}
