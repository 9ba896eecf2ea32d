using System.Collections.Immutable;
using System.Text;
using Bindings.Emission;
using Bindings.Model;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Text;

namespace Bindings;

/// <summary>
/// Generates the code between the interpreter and the C# classes marked with [PyModule] and [PyType]. <see cref="TypeReader"/>
/// reads the members of a class, and the emitters write the code.
/// </summary>
[Generator]
public sealed class ModuleGenerator : IIncrementalGenerator
{
    public void Initialize(IncrementalGeneratorInitializationContext context)
    {
        var types = context.SyntaxProvider.ForAttributeWithMetadataName(Attributes.Type, IsDeclaration, WriteType);
        var modules = context.SyntaxProvider.ForAttributeWithMetadataName(Attributes.Module, IsDeclaration, WriteModule);
        context.RegisterSourceOutput(types, Add);
        context.RegisterSourceOutput(modules, Add);

        var typeNames = context
            .SyntaxProvider.ForAttributeWithMetadataName(Attributes.Type, IsDeclaration, DeclareType)
            .Collect();
        var moduleNames = context
            .SyntaxProvider.ForAttributeWithMetadataName(Attributes.Module, IsDeclaration, DeclareModule)
            .Collect();
        context.RegisterSourceOutput(moduleNames.Combine(typeNames), AddParts);
    }

    static bool IsDeclaration(SyntaxNode node, CancellationToken cancellation) => node is BaseTypeDeclarationSyntax;

    static GeneratedFile WriteType(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        if (HasNoCode(symbol))
            return default;
        return Write(context, symbol, type => TypeEmitter.Write(type, context.Attributes[0]));
    }

    static GeneratedFile WriteModule(GeneratorAttributeSyntaxContext context, CancellationToken cancellation) =>
        Write(context, (INamedTypeSymbol)context.TargetSymbol, module => ModuleEmitter.Write(module, context.Attributes[0]));

    static GeneratedFile Write(GeneratorAttributeSyntaxContext context, INamedTypeSymbol symbol, Func<BoundType, string> emit)
    {
        Compilation compilation = context.SemanticModel.Compilation;
        bool snakeCase = ModuleNames.Of(compilation).UsesSnakeCase(context.Attributes[0].Name());
        BoundType type = TypeReader.Read(symbol, Conversions.Of(compilation), snakeCase);
        if (!((BaseTypeDeclarationSyntax)context.TargetNode).Modifiers.Any(modifier => modifier.Text == "partial"))
            type.Problems.Add(Diagnostic.Create(Diagnostics.NotPartial, symbol.Locations[0], symbol.Name));
        if (symbol is { TypeKind: TypeKind.Struct, IsUnmanagedType: false })
            type.Problems.Add(Diagnostic.Create(Diagnostics.NotPlain, symbol.Locations[0], symbol.Name));
        foreach (ITypeSymbol hiding in References.Hiding(symbol))
            type.Problems.Add(Diagnostic.Create(Diagnostics.HiddenHandles, symbol.Locations[0], symbol.Name, hiding.Name));
        string text = type.Problems.Count == 0 ? emit(type) : "";
        return new(symbol.ToDisplayString().Replace('<', '_').Replace('>', '_'), text, [.. type.Problems]);
    }

    /// <summary>
    /// Determines whether a type needs no generated code. This applies to enums and exceptions: the binding layer reads their
    /// declarations at run time.
    /// </summary>
    static bool HasNoCode(INamedTypeSymbol type) => type.TypeKind == TypeKind.Enum || IsException(type);

    static bool IsException(INamedTypeSymbol? type) =>
        type is not null && (type.ToDisplayString() == "System.Exception" || IsException(type.BaseType));

    static void Add(SourceProductionContext context, GeneratedFile file)
    {
        foreach (Diagnostic problem in file.Problems.IsDefault ? [] : file.Problems)
            context.ReportDiagnostic(problem);
        if (!string.IsNullOrEmpty(file.Text))
            context.AddSource(file.Name + ".g.cs", SourceText.From(file.Text, Encoding.UTF8));
    }

    static TypeDeclaration DeclareType(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        string name = symbol.ToDisplayString(Conversions.FullName);
        string found = HasNoCode(symbol) ? $"PyTypes.Find(typeof({name}))" : $"{name}.PyBinding.Class.Type";
        return new(context.Attributes[0].Name(), found);
    }

    static ModuleDeclaration DeclareModule(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        string space = symbol.ContainingNamespace.IsGlobalNamespace ? "" : symbol.ContainingNamespace.ToDisplayString();
        return new(context.Attributes[0].Name(), space, symbol.Name, symbol.ToDisplayString(Conversions.FullName));
    }

    static void AddParts(
        SourceProductionContext context,
        (ImmutableArray<ModuleDeclaration> Modules, ImmutableArray<TypeDeclaration> Types) declared
    )
    {
        foreach (ModuleDeclaration module in declared.Modules)
        {
            string text = ModuleEmitter.WriteParts(module, declared.Modules, declared.Types);
            string name = module.FullName.Replace("global::", "");
            context.AddSource(name + ".Parts.g.cs", SourceText.From(text, Encoding.UTF8));
        }
    }
}

/// <summary>A generated file, or the errors that prevented it.</summary>
readonly record struct GeneratedFile(string Name, string Text, ImmutableArray<Diagnostic> Problems);
