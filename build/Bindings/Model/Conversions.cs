/*
 * Turns Roslyn type symbols into Conversion templates, which are later filled in with the
 * expression of a value. Of returns one instance per compilation, whose constructor first collects
 * the types with registered converters. Find relies on FindNonNullable, which tries the direct
 * conversions first and falls back to PyConvert if IsConvertible accepts the type, and then adds
 * the handling of None. A null result means that the type cannot be converted.
 */
using System.Runtime.CompilerServices;
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>
/// Finds the conversions between C# types and Python. Simple values and marked types are converted directly, other types by the
/// converters of the binding layer.
/// </summary>
sealed class Conversions
{
    /// <summary>
    /// Entries do not keep their compilation alive, even though the symbols in registeredTypes
    /// refer back to it.
    /// </summary>
    static readonly ConditionalWeakTable<Compilation, Conversions> cache = new();

    /// <summary>The format of full type names: with "global::", without "?".</summary>
    public static readonly SymbolDisplayFormat FullName = SymbolDisplayFormat.FullyQualifiedFormat;

    readonly HashSet<ITypeSymbol> registeredTypes = new(SymbolEqualityComparer.Default);

    Conversions(Compilation compilation)
    {
        // The compilation's own assembly is appended because ReferencedAssemblySymbols contains
        // only the others.
        foreach (var assembly in compilation.SourceModule.ReferencedAssemblySymbols.Append(compilation.Assembly))
        foreach (AttributeData attribute in assembly.GetAttributes())
            if (attribute.AttributeClass?.ToDisplayString() == Attributes.Converter)
                Register(attribute.ConstructorArguments[0].Value as INamedTypeSymbol);
    }

    public static Conversions Of(Compilation compilation) => cache.GetValue(compilation, key => new(key));

    void Register(INamedTypeSymbol? converter)
    {
        // Walks up the base classes, so that a converter that derives indirectly from
        // PyConverter<T> still registers T. A null argument registers nothing.
        for (; converter is not null; converter = converter.BaseType)
            if (converter is { Name: "PyConverter", TypeArguments.Length: 1 })
                registeredTypes.Add(converter.TypeArguments[0].WithNullableAnnotation(NullableAnnotation.None));
    }

    /// <summary>Returns the conversion of a type, or null if there is none.</summary>
    public Conversion? Find(ITypeSymbol type)
    {
        Conversion? conversion = FindNonNullable(type);
        // Only annotated reference types get the None check: string? wraps the expressions of
        // string, while int? is the value type Nullable<int> and is left to PyConvert.
        return type.IsReferenceType && type.NullableAnnotation == NullableAnnotation.Annotated
            ? conversion?.AsNullable()
            : conversion;
    }

    Conversion? FindNonNullable(ITypeSymbol type)
    {
        string name = type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(FullName);
        // The doubled braces leave a literal {0} for Conversion to fill in: int gives
        // "PyConvert<int>.Matches({0}, exact)".
        string condition = $"PyConvert<{name}>.Matches({{0}}, exact)";
        if (GetScalarName(type) is { } scalar)
            return new($"FromPython.{scalar}({{0}})", "ToPython.Value({0})", condition);
        // Must come before the PyConvert fallback, because IsConvertible also accepts byte[]
        // through its element type.
        if (type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte })
            return new("FromPython.Bytes({0}).ToArray()", "ToPython.Value({0})", condition);
        // The condition names byte[] because a span is a ref struct, which ordinary type
        // parameters do not admit.
        if (type.ToDisplayString() == "System.ReadOnlySpan<byte>")
            return new("FromPython.Bytes({0})", "ToPython.Value({0})", "PyConvert<byte[]>.Matches({0}, exact)");
        if (type.ToDisplayString() == "Interpreter.CApi.BorrowedRef")
            return new("{0}", "{0}.Own()");
        if (type.ToDisplayString() == Attributes.Namespace + ".PyValue")
            return new(null, "{0}.Detach()");
        if (type.ToDisplayString() == "Interpreter.CApi.NewRef")
            return new(null, "{0}");
        // Marked classes and structs must be handled before the fallback, since IsConvertible
        // accepts them too. A marked type of another kind, such as an enum, goes on to PyConvert.
        if (Attributes.Find(type, Attributes.Type) is not null && type.TypeKind == TypeKind.Class)
            return new($"{name}.PyBinding.Class.Read<{name}>({{0}})", "PyInstances.ToPython({0})", GetInstanceCheck(name));
        if (Attributes.Find(type, Attributes.Type) is not null && type.TypeKind == TypeKind.Struct)
            return new(
                $"PyStructs.GetReference<{name}>({{0}}, {name}.PyBinding.Class)",
                $"PyStructs.ToPython({{0}}, {name}.PyBinding.Class)",
                GetInstanceCheck(name)
            );
        return IsConvertible(type) ? new($"PyConvert<{name}>.Read({{0}})", $"PyConvert<{name}>.Write({{0}})", condition) : null;
    }

    static string GetInstanceCheck(string name) => $"{name}.PyBinding.Class.Accepts({{0}})";

    /// <summary>
    /// Returns the name of the FromPython method for a number, Boolean or string type, or null for other types.
    /// </summary>
    public static string? GetScalarName(ITypeSymbol type) =>
        type.SpecialType switch
        {
            SpecialType.System_Boolean
            or SpecialType.System_SByte
            or SpecialType.System_Byte
            or SpecialType.System_Int16
            or SpecialType.System_UInt16
            or SpecialType.System_Int32
            or SpecialType.System_UInt32
            or SpecialType.System_Int64
            or SpecialType.System_UInt64
            or SpecialType.System_Single
            or SpecialType.System_Double
            or SpecialType.System_String => type.Name,
            _ => null,
        };

    /// <summary>Determines whether the binding layer has a converter for a type at run time.</summary>
    bool IsConvertible(ITypeSymbol type)
    {
        // The scalar check serves the recursive calls: FindNonNullable has already handled a plain
        // int, but List<int> still has to check its argument.
        if (registeredTypes.Contains(type.WithNullableAnnotation(NullableAnnotation.None)) || GetScalarName(type) is not null)
            return true;
        if (Attributes.Find(type, Attributes.Type) is not null || type.ToDisplayString() == "System.Type")
            return true;
        if (HandleFields.IsHandle(type))
            return true;
        if (type is IArrayTypeSymbol array)
            return IsConvertible(array.ElementType);
        // Dictionary<string, List<int>> passes because both generic definitions are listed and
        // string and int are scalars.
        return type is INamedTypeSymbol { IsGenericType: true } generic
            && genericTypes.Contains(generic.ConstructedFrom.ToDisplayString())
            && generic.TypeArguments.All(IsConvertible);
    }

    /// <summary>
    /// Entries must equal the text that ToDisplayString returns for the generic definition, so
    /// tuples are written as (T1, T2) and not as ValueTuple.
    /// </summary>
    static readonly HashSet<string> genericTypes =
    [
        "System.Nullable<T>",
        "T?",
        "(T1, T2)",
        "(T1, T2, T3)",
        "System.Collections.Generic.List<T>",
        "System.Collections.Generic.IReadOnlyList<T>",
        "System.Collections.Generic.IEnumerable<T>",
        "System.Collections.Generic.IEnumerator<T>",
        "System.Collections.Generic.Dictionary<TKey, TValue>",
        "System.Collections.Generic.IReadOnlyDictionary<TKey, TValue>",
    ];
}
