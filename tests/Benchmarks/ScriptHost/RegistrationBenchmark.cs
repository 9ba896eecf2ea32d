/*
 * Builds source text for the classes in memory, lets ScriptApiGenerator add bindings to it, and
 * loads the compiled result as an assembly. Run does this before the clock starts, so compilation
 * is not part of any result. It then times two steps in the order they depend on each other:
 * publishing the assembly to the started interpreter, and fetching each class from the module
 * named after the generated namespace.
 */
using System.Diagnostics;
using System.Reflection;
using System.Text;
using Benchmarks.Interpreter;
using Bindings.ScriptApi;
using Interpreter.Binding;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Emit;
using ScriptHost;

namespace Benchmarks.ScriptHost;

/// <summary>
/// Measures how long it takes to make classes available to scripts when the client starts. The number of classes is that of the
/// planned script API. The benchmark generates and compiles the classes and their bindings.
/// </summary>
public sealed class RegistrationBenchmark : ScriptBenchmark
{
    const int Classes = 550;
    const int Members = 20;

    public override void Run()
    {
        Assembly compiled = Compile();
        StartInterpreter();
        long start = Stopwatch.GetTimestamp();
        ScriptModules.Publish(compiled);
        Report($"registration time of {Classes} classes", Stopwatch.GetElapsedTime(start).TotalMilliseconds, "ms", 150);

        using var module = PyObject.Import("Many");
        // The clock restarts after the module itself is imported, so only the access to its
        // classes is timed.
        start = Stopwatch.GetTimestamp();
        for (int i = 0; i < Classes; i++)
            module.Get($"Class{i}").Dispose();
        Report($"import time of {Classes} classes", Stopwatch.GetElapsedTime(start).TotalMilliseconds, "ms");
    }

    static Assembly Compile()
    {
        var source = new StringBuilder("[assembly: ScriptHost.BindsScriptApi]\nnamespace Many;\n");
        for (int i = 0; i < Classes; i++)
        {
            source.Append($"[Engine.ScriptApi] public class Class{i} {{");
            // Each pass adds a property and a method, so 20 members take 10 passes.
            for (int member = 0; member < Members / 2; member++)
                source.Append($"public int value{member} {{ get; set; }} public float Add{member}(int a, float b) => a + b;");
            source.Append("}\n");
        }
        // The runtime lists the assemblies it can resolve in this property, which gives the
        // generated source its references.
        var references = ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator);
        var compilation = CSharpCompilation.Create(
            "Many",
            [CSharpSyntaxTree.ParseText(source.ToString())],
            references.Select(path => MetadataReference.CreateFromFile(path)),
            new(OutputKind.DynamicallyLinkedLibrary, allowUnsafe: true, optimizationLevel: OptimizationLevel.Release)
        );
        // Compilations are immutable, so the bindings exist only in the new compilation, and that
        // one must be emitted.
        CSharpGeneratorDriver
            .Create(new ScriptApiGenerator())
            .RunGeneratorsAndUpdateCompilation(compilation, out var compilationWithBindings, out _);
        using var assembly = new MemoryStream();
        EmitResult result = compilationWithBindings.Emit(assembly);
        if (!result.Success)
            throw new InvalidOperationException(string.Join('\n', result.Diagnostics.Take(5)));
        return Assembly.Load(assembly.ToArray());
    }
}
