using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// Finds the conversions for the script API. Simple values and exported objects are converted directly; other types use the
/// TypeTraits of the script host. Both follow the same rules.
/// </summary>
sealed class ExportConversions(ExportedTypes exports)
{
    const int MaxDelegateParameters = 10;

    readonly SortedSet<string> unexportedEnums = new(StringComparer.Ordinal);

    /// <summary>
    /// Gets the enums that exported members use but that are not exported themselves. Scripts see only numbers for their
    /// values.
    /// </summary>
    public IEnumerable<string> UnexportedEnums => unexportedEnums;

    /// <summary>
    /// Returns the conversion for the type of an argument. Scripts may pass None for any object or function. Many methods
    /// accept null, and the others report the missing argument.
    /// </summary>
    public Conversion? FindForArgument(ITypeSymbol type) =>
        Find(
            type.IsReferenceType && (type.TypeKind == TypeKind.Delegate || exports.Find(type) is not null)
                ? type.WithNullableAnnotation(NullableAnnotation.Annotated)
                : type
        );

    /// <summary>Returns the conversion of a type, or null if there is none.</summary>
    public Conversion? Find(ITypeSymbol type)
    {
        string name = type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(Conversions.FullName);
        if (FindPrimitive(type) is { } primitive)
            return primitive;
        if (type is { TypeKind: TypeKind.Enum })
        {
            AddIfUnexported(type);
            string number = ((INamedTypeSymbol)type).EnumUnderlyingType!.Name;
            return new(
                $"({name})FromPython.{number}({{0}})",
                $"ToPython.Value(({number}){{0}})",
                "PrimitiveConverters.IsInt({0})"
            );
        }
        if (exports.Find(type) is not null)
            return type.IsValueType
                ? new($"Proxies.GetStruct<{name}>({{0}})", "Proxies.StructToPython({0})", $"Proxies.IsStruct<{name}>({{0}})")
                : new(
                    $"Proxies.Get<{name}>({{0}})",
                    "Proxies.ToPython({0})",
                    $"Proxies.{(IsNonNullable(type) ? "IsInstance" : "IsInstanceOrNone")}<{name}>({{0}})"
                );
        if (type.ToDisplayString(fullNameFormat) is "Engine.Vector3" or "Engine.Quaternion")
        {
            string wrapper = "global::Modules.VoskMath.Py" + type.Name;
            return new($"{wrapper}.Read({{0}})", $"{wrapper}.Make({{0}})", $"{wrapper}.Is({{0}})");
        }
        if (type.OriginalDefinition.ToDisplayString() == "System.ReadOnlySpan<T>")
            return FindForSpan(((INamedTypeSymbol)type).TypeArguments[0]);
        if (!IsConvertible(type))
            return null;
        bool isNewList = type is IArrayTypeSymbol || (type.TypeKind == TypeKind.Interface && IsList(type));
        string write = isNewList ? "Sequences.Write({0})" : $"TypeTraits<{name}>.From({{0}})";
        string? condition = type.SpecialType == SpecialType.System_Object ? null : $"TypeTraits<{name}>.Check({{0}})";
        if (!IsNonNullable(type))
            return new($"TypeTraits<{name}>.As({{0}})", write, condition);
        // Scripts receive empty lists and dictionaries as None, and may pass None for them.
        if (type is IArrayTypeSymbol || (type is INamedTypeSymbol named && IsContainer(named)))
        {
            string expression = $"TypeTraits<{name}>.AsItem({{0}})";
            return new(HasNoNullItems(type) ? $"Sequences.Full({expression})" : expression, write, condition);
        }
        return new($"TypeTraits<{name}>.As({{0}})", write, $"({{0}} != Builtins.None && {condition ?? "true"})");
    }

    /// <summary>Determines whether a type excludes null. Types without a nullable annotation allow null.</summary>
    static bool IsNonNullable(ITypeSymbol type) =>
        type.IsReferenceType && type.NullableAnnotation == NullableAnnotation.NotAnnotated;

    /// <summary>
    /// Determines whether a list contains no null items. Lists of engine objects contain null for destroyed objects.
    /// </summary>
    bool HasNoNullItems(ITypeSymbol type)
    {
        var typeArguments = (type as INamedTypeSymbol)?.TypeArguments;
        ITypeSymbol? item =
            (type as IArrayTypeSymbol)?.ElementType ?? (typeArguments?.Length == 1 ? typeArguments.Value[0] : null);
        if (item is null || !IsNonNullable(item) || exports.Find(item) is null)
            return false;
        for (ITypeSymbol? current = item; current is not null; current = current.BaseType)
            if (current.ToDisplayString(fullNameFormat) == "Engine.Object")
                return false;
        return true;
    }

    /// <summary>Returns the conversion of a span. Scripts pass a list or bytes.</summary>
    Conversion? FindForSpan(ITypeSymbol item)
    {
        string array = item.ToDisplayString(Conversions.FullName) + "[]";
        if (item.SpecialType == SpecialType.System_Byte)
            return new("FromPython.Bytes({0})", "ToPython.Value({0})", "PrimitiveConverters.IsBytes({0})");
        return IsConvertible(item)
            ? new($"TypeTraits<{array}>.As({{0}})", "Sequences.Write({0}.ToArray())", $"TypeTraits<{array}>.Check({{0}})")
            : null;
    }

    static Conversion? FindPrimitive(ITypeSymbol type)
    {
        Conversion? conversion =
            type.SpecialType == SpecialType.System_Char
                ? new("(char)FromPython.UInt16({0})", "ToPython.Value((int){0})", "PrimitiveConverters.IsInt({0})")
            : type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte }
                ? new("FromPython.Bytes({0}).ToArray()", "ToPython.Value({0})", "PrimitiveConverters.IsBytes({0})")
            : Conversions.GetScalarName(type) is { } name
                ? new(
                    $"FromPython.{name}({{0}})",
                    "ToPython.Value({0})",
                    $"PrimitiveConverters.{GetTypeCheck(type.SpecialType)}({{0}})"
                )
            : null;
        return type.IsReferenceType && !IsNonNullable(type) ? conversion?.AsNullable() : conversion;
    }

    static string GetTypeCheck(SpecialType type) =>
        type switch
        {
            SpecialType.System_Boolean => "IsBool",
            SpecialType.System_Single or SpecialType.System_Double => "IsNumber",
            SpecialType.System_String => "IsText",
            _ => "IsInt",
        };

    /// <summary>Determines whether the script host can convert a type.</summary>
    bool IsConvertible(ITypeSymbol type)
    {
        if (type.TypeKind == TypeKind.Enum)
            AddIfUnexported(type);
        if (type.SpecialType == SpecialType.System_Object || type.TypeKind == TypeKind.Enum || exports.Find(type) is not null)
            return true;
        if (FindPrimitive(type) is not null || convertibleTypes.Contains(type.ToDisplayString(fullNameFormat)))
            return true;
        if (type is IArrayTypeSymbol { Rank: 1 } array)
            return IsConvertible(array.ElementType);
        if (type is not INamedTypeSymbol named)
            return false;
        if (named.TypeKind == TypeKind.Delegate)
            return named.DelegateInvokeMethod is { } signature && IsConvertible(signature);
        return (named.IsTupleType || IsContainer(named)) && named.TypeArguments.All(IsConvertible);
    }

    bool IsConvertible(IMethodSymbol signature) =>
        signature.Parameters.Length <= MaxDelegateParameters
        && signature.Parameters.All(parameter =>
            (parameter.RefKind == RefKind.None || ReturnsRectangle(signature))
            && !SymbolEqualityComparer.Default.Equals(parameter.Type, signature.ContainingType)
            && IsConvertible(parameter.Type)
        )
        && (signature.ReturnsVoid || (signature.RefKind == RefKind.None && IsConvertible(signature.ReturnType)));

    /// <summary>
    /// Determines whether a callback returns a value and has four out parameters. The script host supports no other callbacks
    /// with out parameters.
    /// </summary>
    static bool ReturnsRectangle(IMethodSymbol signature) =>
        signature is { ReturnsVoid: false, Parameters.Length: 4 }
        && signature.Parameters.All(parameter => parameter.RefKind == RefKind.Out);

    static bool IsContainer(INamedTypeSymbol type) =>
        type.IsGenericType && (IsList(type) || containers.Contains(type.ConstructedFrom.MetadataName));

    static bool IsList(ITypeSymbol type) => lists.Contains(type.OriginalDefinition.MetadataName);

    void AddIfUnexported(ITypeSymbol type)
    {
        if (exports.Find(type) is null)
            unexportedEnums.Add(type.ToDisplayString(fullNameFormat));
    }

    static readonly SymbolDisplayFormat fullNameFormat = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces
    );

    static readonly HashSet<string> convertibleTypes =
    [
        "Engine.Vector3",
        "Engine.Quaternion",
        "System.Type",
        "System.Collections.IEnumerator",
        "System.Text.StringBuilder",
        Attributes.Namespace + ".PyObject",
    ];

    static readonly HashSet<string> lists =
    [
        "List`1",
        "IList`1",
        "IReadOnlyList`1",
        "ICollection`1",
        "IReadOnlyCollection`1",
        "IEnumerable`1",
        "HashSet`1",
        "Queue`1",
    ];

    static readonly HashSet<string> containers = ["Nullable`1", "Dictionary`2", "IDictionary`2", "IReadOnlyDictionary`2"];
}
