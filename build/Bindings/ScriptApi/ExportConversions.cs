using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// Knows how values cross in the script API. Plain values and exported objects are converted in place; everything else goes
/// through the TypeTraits of the script host, whose rules the short cuts follow.
/// </summary>
sealed class ExportConversions(Exports exports)
{
    const int MostDelegateParameters = 10;

    readonly SortedSet<string> namelessEnums = new(StringComparer.Ordinal);

    /// <summary>The enums that have come by without the marker. Scripts have only their numbers.</summary>
    public IEnumerable<string> NamelessEnums => namelessEnums;

    /// <summary>
    /// The way of an argument's type. Scripts may hand None on in the place of an object or function: many methods can do without, and the
    /// others say that they need it.
    /// </summary>
    public Conversion? FindForArgument(ITypeSymbol type) =>
        Find(
            type.IsReferenceType && (type.TypeKind == TypeKind.Delegate || exports.Find(type) is not null)
                ? type.WithNullableAnnotation(NullableAnnotation.Annotated)
                : type
        );

    /// <summary>The way of a type, or null when it has none.</summary>
    public Conversion? Find(ITypeSymbol type)
    {
        string name = type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(Conversions.FullName);
        if (Plain(type) is { } plain)
            return plain;
        if (type is { TypeKind: TypeKind.Enum })
        {
            NoteEnum(type);
            string number = ((INamedTypeSymbol)type).EnumUnderlyingType!.Name;
            return new($"({name})FromPython.{number}({{0}})", $"ToPython.Value(({number}){{0}})", "PlainRules.IsInt({0})");
        }
        if (exports.Find(type) is not null)
            return type.IsValueType
                ? new($"Proxies.GetStruct<{name}>({{0}})", "Proxies.StructToPython({0})", $"Proxies.IsStruct<{name}>({{0}})")
                : new(
                    $"Proxies.Get<{name}>({{0}})",
                    "Proxies.ToPython({0})",
                    $"Proxies.{(IsNeverNull(type) ? "IsA" : "Is")}<{name}>({{0}})"
                );
        if (type.ToDisplayString(withoutNull) is "Engine.Vector3" or "Engine.Quaternion")
        {
            string own = "global::Modules.VoskMath.Py" + type.Name;
            return new($"{own}.Read({{0}})", $"{own}.Make({{0}})", $"{own}.Is({{0}})");
        }
        if (type.OriginalDefinition.ToDisplayString() == "System.ReadOnlySpan<T>")
            return OfSpan(((INamedTypeSymbol)type).TypeArguments[0]);
        if (!Crosses(type))
            return null;
        bool isNewList = type is IArrayTypeSymbol || (type.TypeKind == TypeKind.Interface && IsList(type));
        string write = isNewList ? "Sequences.Write({0})" : $"TypeTraits<{name}>.From({{0}})";
        string? fits = type.SpecialType == SpecialType.System_Object ? null : $"TypeTraits<{name}>.Check({{0}})";
        if (!IsNeverNull(type))
            return new($"TypeTraits<{name}>.As({{0}})", write, fits);
        // Empty lists and dictionaries reach scripts as None, and come back as such.
        if (type is IArrayTypeSymbol || (type is INamedTypeSymbol named && IsContainer(named)))
        {
            string read = $"TypeTraits<{name}>.AsInside({{0}})";
            return new(IsAlwaysFull(type) ? $"Sequences.Full({read})" : read, write, fits);
        }
        return new($"TypeTraits<{name}>.As({{0}})", write, $"({{0}} != Known.None && {fits ?? "true"})");
    }

    /// <summary>What says nothing about null is taken to allow it.</summary>
    static bool IsNeverNull(ITypeSymbol type) =>
        type.IsReferenceType && type.NullableAnnotation == NullableAnnotation.NotAnnotated;

    /// <summary>Whether a list has an object in each place. One of engine objects has none where they are destroyed.</summary>
    bool IsAlwaysFull(ITypeSymbol type)
    {
        var parts = (type as INamedTypeSymbol)?.TypeArguments;
        ITypeSymbol? item = (type as IArrayTypeSymbol)?.ElementType ?? (parts?.Length == 1 ? parts.Value[0] : null);
        if (item is null || !IsNeverNull(item) || exports.Find(item) is null)
            return false;
        for (ITypeSymbol? level = item; level is not null; level = level.BaseType)
            if (level.ToDisplayString(withoutNull) == "Engine.Object")
                return false;
        return true;
    }

    /// <summary>Scripts give a list or bytes where C# only looks at the items.</summary>
    Conversion? OfSpan(ITypeSymbol item)
    {
        string array = item.ToDisplayString(Conversions.FullName) + "[]";
        if (item.SpecialType == SpecialType.System_Byte)
            return new("FromPython.Bytes({0})", "ToPython.Value({0})", "PlainRules.IsBytes({0})");
        return Crosses(item)
            ? new($"TypeTraits<{array}>.As({{0}})", "Sequences.Write({0}.ToArray())", $"TypeTraits<{array}>.Check({{0}})")
            : null;
    }

    static Conversion? Plain(ITypeSymbol type)
    {
        Conversion? found =
            type.SpecialType == SpecialType.System_Char
                ? new("(char)FromPython.UInt16({0})", "ToPython.Value((int){0})", "PlainRules.IsInt({0})")
            : type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte }
                ? new("FromPython.Bytes({0}).ToArray()", "ToPython.Value({0})", "PlainRules.IsBytes({0})")
            : Conversions.Scalar(type) is { } name
                ? new($"FromPython.{name}({{0}})", "ToPython.Value({0})", $"PlainRules.{Test(type.SpecialType)}({{0}})")
            : null;
        return type.IsReferenceType && !IsNeverNull(type) ? found?.Nullable() : found;
    }

    static string Test(SpecialType type) =>
        type switch
        {
            SpecialType.System_Boolean => "IsBool",
            SpecialType.System_Single or SpecialType.System_Double => "IsNumber",
            SpecialType.System_String => "IsText",
            _ => "IsInt",
        };

    /// <summary>Whether the script host has rules for a type.</summary>
    bool Crosses(ITypeSymbol type)
    {
        if (type.TypeKind == TypeKind.Enum)
            NoteEnum(type);
        if (type.SpecialType == SpecialType.System_Object || type.TypeKind == TypeKind.Enum || exports.Find(type) is not null)
            return true;
        if (Plain(type) is not null || known.Contains(type.ToDisplayString(withoutNull)))
            return true;
        if (type is IArrayTypeSymbol { Rank: 1 } array)
            return Crosses(array.ElementType);
        if (type is not INamedTypeSymbol named)
            return false;
        if (named.TypeKind == TypeKind.Delegate)
            return named.DelegateInvokeMethod is { } signature && Crosses(signature);
        return (named.IsTupleType || IsContainer(named)) && named.TypeArguments.All(Crosses);
    }

    bool Crosses(IMethodSymbol signature) =>
        signature.Parameters.Length <= MostDelegateParameters
        && signature.Parameters.All(parameter =>
            (parameter.RefKind == RefKind.None || AnswersRectangle(signature))
            && !SymbolEqualityComparer.Default.Equals(parameter.Type, signature.ContainingType)
            && Crosses(parameter.Type)
        )
        && (signature.ReturnsVoid || (signature.RefKind == RefKind.None && Crosses(signature.ReturnType)));

    /// <summary>The script host has one form with out parameters.</summary>
    static bool AnswersRectangle(IMethodSymbol signature) =>
        signature is { ReturnsVoid: false, Parameters.Length: 4 }
        && signature.Parameters.All(parameter => parameter.RefKind == RefKind.Out);

    static bool IsContainer(INamedTypeSymbol type) =>
        type.IsGenericType && (IsList(type) || containers.Contains(type.ConstructedFrom.MetadataName));

    static bool IsList(ITypeSymbol type) => lists.Contains(type.OriginalDefinition.MetadataName);

    void NoteEnum(ITypeSymbol type)
    {
        if (exports.Find(type) is null)
            namelessEnums.Add(type.ToDisplayString(withoutNull));
    }

    static readonly SymbolDisplayFormat withoutNull = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces
    );

    static readonly HashSet<string> known =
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
