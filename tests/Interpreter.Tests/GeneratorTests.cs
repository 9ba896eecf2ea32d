/*
 * Compiles small declarations in memory, runs ModuleGenerator on them and compares the one
 * diagnostic it reports with the expected id and text. Nothing is executed, and no Python
 * interpreter is needed.
 */
using Bindings;
using Interpreter.Binding;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Interpreter.Tests;

/// <summary>Tests the compiler errors for module declarations that are not supported.</summary>
public class GeneratorTests
{
    /// <summary>
    /// The PY005 cases reach a PyObject indirectly: once through the elements of a list field, once
    /// through an array in the base class.
    /// </summary>
    [Theory]
    [InlineData("[PyType(\"m.T\")] sealed partial class T { [Py] public void F(Uri x) { } }", "PY001", "parameter x of F")]
    [InlineData("[PyType(\"m.T\")] sealed partial class T { [Py] public Uri F() => null!; }", "PY001", "result of F")]
    [InlineData("[PyType(\"m.T\")] sealed partial class T { [Py] public List<Uri> P => null!; }", "PY001", "value of P")]
    [InlineData("[PyModule(\"m\")] static class M { }", "PY002", "M must be partial")]
    [InlineData("[PyType(\"m.S\")] partial struct S { string text; }", "PY004", "S has fields that hold references")]
    [InlineData(
        "[PyType(\"m.T\")] sealed partial class T { List<P> p; } class P { PyObject? o; }",
        "PY005",
        "that P keeps for T"
    )]
    [InlineData("[PyType(\"m.T\")] sealed partial class T : B { } class B { PyObject?[] o; }", "PY005", "that B keeps for T")]
    public void InvalidDeclarationIsReported(string declaration, string id, string expectedMessage)
    {
        string source = "using System; using System.Collections.Generic; using Interpreter.Binding; " + declaration;
        // Interpreter.Binding refers to the basic types through System.Runtime.dll, which only
        // forwards to the assembly that holds typeof(object), so both are needed to resolve its
        // attributes.
        var references = new[] { typeof(object), typeof(Uri), typeof(PyTypeAttribute) }
            .Select(type => type.Assembly.Location)
            .Append(Path.Combine(Path.GetDirectoryName(typeof(object).Assembly.Location)!, "System.Runtime.dll"))
            .Select(file => MetadataReference.CreateFromFile(file));
        var compilation = CSharpCompilation.Create("test", [CSharpSyntaxTree.ParseText(source)], references);
        GeneratorDriverRunResult result = CSharpGeneratorDriver
            .Create(new ModuleGenerator())
            .RunGenerators(compilation)
            .GetRunResult();
        // Contains only what the generator reports, not the errors of the compiler itself. A
        // second diagnostic fails the test just like a missing one.
        Diagnostic problem = Assert.Single(result.Diagnostics);
        Assert.Equal(id, problem.Id);
        Assert.Contains(expectedMessage, problem.GetMessage());
    }
}
