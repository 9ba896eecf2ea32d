/*
 * Flags private fields with prefixed names as errors. Initialize registers CheckField for field
 * symbols, and CheckField filters by name, accessibility and attribute before it reports.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Rules;

/// <summary>
/// Reports private fields whose names have a prefix such as "m_" or "_". Fields with [Stored] are allowed to have one, because
/// files contain their names.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class PrivateFieldPrefixAnalyzer : DiagnosticAnalyzer
{
    static readonly DiagnosticDescriptor descriptor = new(
        "NAME001",
        "Private field has a prefix",
        "Rename the private field '{0}': names of private fields have no prefix",
        "Naming",
        DiagnosticSeverity.Error,
        isEnabledByDefault: true
    );

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = ImmutableArray.Create(descriptor);

    public override void Initialize(AnalysisContext context)
    {
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        // Allows parallel callbacks, so CheckField must not use mutable shared state.
        context.EnableConcurrentExecution();
        context.RegisterSymbolAction(CheckField, SymbolKind.Field);
    }

    static void CheckField(SymbolAnalysisContext context)
    {
        ISymbol field = context.Symbol;
        // Matches a leading underscore or one in second place, so _count, m_count and x_ are
        // caught but max_count is not. The length test protects the index for names of one
        // character.
        bool hasPrefix = field.Name.StartsWith("_") || field.Name.Length > 1 && field.Name[1] == '_';
        if (!hasPrefix || field.IsImplicitlyDeclared || field.DeclaredAccessibility != Accessibility.Private)
            return;
        // Compares only the attribute's class name, so a StoredAttribute from any namespace
        // exempts the field.
        foreach (AttributeData attribute in field.GetAttributes())
            if (attribute.AttributeClass?.Name == "StoredAttribute")
                return;
        context.ReportDiagnostic(Diagnostic.Create(descriptor, field.Locations[0], field.Name));
    }
}
