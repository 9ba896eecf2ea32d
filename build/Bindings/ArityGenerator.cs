using System.Text;
using System.Text.RegularExpressions;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Text;

namespace Bindings;

/// <summary>
/// Generates overloads of methods that are marked with [Arities(max)] and have one argument, "A a": an overload without the
/// argument, and overloads with up to max arguments, such as "A a, B b, C c". Each use of the argument in the method is
/// repeated for all arguments.
/// </summary>
[Generator]
public sealed class ArityGenerator : IIncrementalGenerator
{
    const string Marker = "ScriptHost.AritiesAttribute";

    public void Initialize(IncrementalGeneratorInitializationContext context)
    {
        var methods = context.SyntaxProvider.ForAttributeWithMetadataName(
            Marker,
            (node, _) => node is MethodDeclarationSyntax,
            (match, _) => Write((MethodDeclarationSyntax)match.TargetNode, match.Attributes[0])
        );
        context.RegisterSourceOutput(
            methods,
            (output, source) => output.AddSource(source.Name, SourceText.From(source.Text, Encoding.UTF8))
        );
    }

    static (string Name, string Text) Write(MethodDeclarationSyntax method, AttributeData attribute)
    {
        var type = (ClassDeclarationSyntax)method.Parent!;
        var file = (CompilationUnitSyntax)method.SyntaxTree.GetRoot();
        string template = Regex.Replace(method.ToString(), @"\[Arities\(\d+\)\]\s*", "");
        StringBuilder text = new StringBuilder("#nullable enable\n").Append(file.Usings.ToFullString());
        text.Append($"namespace {file.Members.OfType<BaseNamespaceDeclarationSyntax>().Single().Name};\n");
        text.Append($"{type.Modifiers} class {type.Identifier}\n{{\n");
        for (int count = 0; count <= (int)attribute.ConstructorArguments[0].Value!; count++)
            if (count != 1)
                text.Append(method.GetLeadingTrivia().ToFullString()).Append(WithArguments(template, count)).Append('\n');
        text.Append("}\n");
        return ($"{type.Identifier}.{method.Identifier}.{method.TypeParameterList?.Parameters.Count}.g.cs", text.ToString());
    }

    static string WithArguments(string template, int count)
    {
        string text = Regex.Replace(template, @"\bArg\(a\)|\bA a\b|\bA\b|\ba\b", argument => Repeat(argument.Value, count));
        // Remove the commas and empty brackets that are left over in lists without the argument.
        return count > 0 ? text : Regex.Replace(Regex.Replace(text, @", (?=[>)])|(?<=[<(]), ", ""), "<>", "");
    }

    static string Repeat(string argument, int count) =>
        string.Join(
            ", ",
            Enumerable
                .Range(0, count)
                .Select(i => Regex.Replace(argument, @"\b[Aa]\b", letter => ((char)(letter.Value[0] + i)).ToString()))
        );
}
