/*
 * Registers two kinds of output: a file with the bindings of each marked class, and a ".Parts"
 * file for each module that connects it with the other declared modules and types. For the first
 * kind, WriteType or WriteModule calls Write, which reads the class, collects diagnostics and
 * produces a GeneratedFile; Add then reports the diagnostics and adds the text. Diagnostics travel
 * inside GeneratedFile because the transforms have no context to report them to. For the second
 * kind, DeclareType and DeclareModule reduce the classes to names, which are collected and passed
 * to AddChildren.
 */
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

        // Collect gathers the declarations into one array, because the parts of a module can only
        // be found by looking at all of them.
        var typeNames = context
            .SyntaxProvider.ForAttributeWithMetadataName(Attributes.Type, IsDeclaration, DeclareType)
            .Collect();
        var moduleNames = context
            .SyntaxProvider.ForAttributeWithMetadataName(Attributes.Module, IsDeclaration, DeclareModule)
            .Collect();
        context.RegisterSourceOutput(moduleNames.Combine(typeNames), AddChildren);
    }

    /// <summary>
    /// BaseTypeDeclarationSyntax also covers enums, which DeclareType needs. Write casts the target
    /// node to this type, so the filter must not admit other nodes.
    /// </summary>
    static bool IsDeclaration(SyntaxNode node, CancellationToken cancellation) => node is BaseTypeDeclarationSyntax;

    static GeneratedFile WriteType(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        // The default value has a null Text and an uninitialized Diagnostics array. Add handles
        // both.
        if (NeedsNoCode(symbol))
            return default;
        return Write(context, symbol, type => TypeEmitter.Write(type, context.Attributes[0]));
    }

    static GeneratedFile WriteModule(GeneratorAttributeSyntaxContext context, CancellationToken cancellation) =>
        Write(context, (INamedTypeSymbol)context.TargetSymbol, module => ModuleEmitter.Write(module, context.Attributes[0]));

    static GeneratedFile Write(
        GeneratorAttributeSyntaxContext context,
        INamedTypeSymbol symbol,
        Func<BoundType, string> writeCode
    )
    {
        Compilation compilation = context.SemanticModel.Compilation;
        // The naming style is looked up by the script name in the attribute, so it can differ
        // between the modules of one compilation.
        bool snakeCase = ModuleNaming.Of(compilation).UsesSnakeCase(context.Attributes[0].GetScriptName());
        BoundType type = TypeReader.Read(symbol, Conversions.Of(compilation), snakeCase);
        if (!((BaseTypeDeclarationSyntax)context.TargetNode).Modifiers.Any(modifier => modifier.Text == "partial"))
            type.Diagnostics.Add(Diagnostic.Create(Diagnostics.NotPartial, symbol.Locations[0], symbol.Name));
        if (symbol is { TypeKind: TypeKind.Struct, IsUnmanagedType: false })
            type.Diagnostics.Add(Diagnostic.Create(Diagnostics.NotUnmanaged, symbol.Locations[0], symbol.Name));
        foreach (ITypeSymbol hiddenType in HandleFields.FindHiddenHandles(symbol))
            type.Diagnostics.Add(Diagnostic.Create(Diagnostics.HiddenHandles, symbol.Locations[0], symbol.Name, hiddenType.Name));
        // A single diagnostic suppresses the code, whatever its severity, so the emitters do not
        // see a type with members missing.
        string text = type.Diagnostics.Count == 0 ? writeCode(type) : "";
        // The name becomes a file name in Add, so the angle brackets of generic types are
        // replaced: "Tools.Box<T>" becomes "Tools.Box_T_".
        return new(symbol.ToDisplayString().Replace('<', '_').Replace('>', '_'), text, [.. type.Diagnostics]);
    }

    /// <summary>
    /// Determines whether a type needs no generated code. This applies to enums and exceptions: the binding layer reads their
    /// declarations at run time.
    /// </summary>
    static bool NeedsNoCode(INamedTypeSymbol type) => type.TypeKind == TypeKind.Enum || IsException(type);

    /// <summary>
    /// Climbs the base types until it meets System.Exception, which counts itself, or runs out of
    /// bases at null.
    /// </summary>
    static bool IsException(INamedTypeSymbol? type) =>
        type is not null && (type.ToDisplayString() == "System.Exception" || IsException(type.BaseType));

    static void Add(SourceProductionContext context, GeneratedFile file)
    {
        // Enumerating a default ImmutableArray throws, so the default file of WriteType is treated
        // as having no diagnostics.
        foreach (Diagnostic diagnostic in file.Diagnostics.IsDefault ? [] : file.Diagnostics)
            context.ReportDiagnostic(diagnostic);
        if (!string.IsNullOrEmpty(file.Text))
            context.AddSource(file.Name + ".g.cs", SourceText.From(file.Text, Encoding.UTF8));
    }

    static TypeDeclaration DeclareType(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        string name = symbol.ToDisplayString(Conversions.FullName);
        // A type without generated code has no PyBinding class to refer to, so its type object is
        // looked up at run time instead.
        string typeExpression = NeedsNoCode(symbol) ? $"PyTypes.Find(typeof({name}))" : $"{name}.PyBinding.Class.Type";
        return new(context.Attributes[0].GetScriptName(), typeExpression);
    }

    static ModuleDeclaration DeclareModule(GeneratorAttributeSyntaxContext context, CancellationToken cancellation)
    {
        var symbol = (INamedTypeSymbol)context.TargetSymbol;
        // The display string of the global namespace is a placeholder in angle brackets and not
        // valid C#, so it is replaced by an empty string.
        string namespaceName = symbol.ContainingNamespace.IsGlobalNamespace ? "" : symbol.ContainingNamespace.ToDisplayString();
        return new(
            context.Attributes[0].GetScriptName(),
            namespaceName,
            symbol.Name,
            symbol.ToDisplayString(Conversions.FullName)
        );
    }

    static void AddChildren(
        SourceProductionContext context,
        (ImmutableArray<ModuleDeclaration> Modules, ImmutableArray<TypeDeclaration> Types) declarations
    )
    {
        foreach (ModuleDeclaration module in declarations.Modules)
        {
            string text = ModuleEmitter.WriteChildren(module, declarations.Modules, declarations.Types);
            // The colons of "global::" do not belong in a file name. The ".Parts" suffix keeps the
            // name apart from the file that Add creates for the same class, because AddSource
            // rejects duplicate names.
            string name = module.FullName.Replace("global::", "");
            context.AddSource(name + ".Parts.g.cs", SourceText.From(text, Encoding.UTF8));
        }
    }
}

/// <summary>A generated file, or the errors that prevented it.</summary>
readonly record struct GeneratedFile(string Name, string Text, ImmutableArray<Diagnostic> Diagnostics);
