using System.Text;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Text;

namespace Bindings.ScriptApi;

/// <summary>
/// Writes the bindings of the script API into the project that has the attribute BindsScriptApi. They cover all marked classes
/// of the project and its references. All public members of these classes are exported, except those with [NoVAzaviz]; members
/// that cannot be converted are listed with the reason.
/// </summary>
[Generator]
public sealed class ScriptApiGenerator : IIncrementalGenerator
{
    const string RequestMarker = "ScriptHost.BindsScriptApiAttribute";

    public void Initialize(IncrementalGeneratorInitializationContext context) =>
        context.RegisterSourceOutput(context.CompilationProvider, Write);

    static void Write(SourceProductionContext context, Compilation compilation)
    {
        if (compilation.Assembly.GetAttributes().All(attribute => attribute.AttributeClass?.ToDisplayString() != RequestMarker))
            return;
        var exports = new ExportedTypes(compilation);
        var omittedMembers = exports.NameConflicts.Select(name => $"{name}: another class has this name in scripts").ToList();
        foreach (ExportedClass exported in exports.Classes)
        {
            context.CancellationToken.ThrowIfCancellationRequested();
            string text = ProxyEmitter.Write(exported, exports, omittedMembers);
            context.AddSource(exported.BindingName + ".g.cs", SourceText.From(text, Encoding.UTF8));
        }
        omittedMembers.AddRange(
            exports.Conversions.UnexportedEnums.Select(name => $"{name}: scripts see only the numbers of its values")
        );
        string names = string.Join("\n", exports.Classes.Select(exported => exported.ScriptName));
        omittedMembers.Sort(StringComparer.Ordinal);
        string reasons = string.Join("\n", omittedMembers);
        string list =
            $"[assembly: ScriptHost.ScriptBindings({Emission.Literals.Quote(names)}, {Emission.Literals.Quote(reasons)})]";
        context.AddSource("ScriptBindings.g.cs", SourceText.From(list, Encoding.UTF8));
    }
}
