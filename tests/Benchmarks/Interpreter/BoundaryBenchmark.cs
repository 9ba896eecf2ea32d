using System.Diagnostics;
using Interpreter.CApi;
using Modules.VoskMath;
using ScriptHost;

namespace Benchmarks.Interpreter;

/// <summary>
/// Measures calls from scripts to C# and from C# to scripts, compared to the same functions in C++ with pybind11. The C# side
/// is a native module and an exported class. All variants run alternately in one interpreter, so that other processes affect
/// them equally. Without a C++ compiler and pybind11, only the times are printed.
/// </summary>
public sealed class BoundaryBenchmark : ScriptBenchmark
{
    const int Rounds = 9;

    /// <summary>The cases of boundary.py, and the maximum time of each relative to pybind11.</summary>
    static readonly (string Name, string Description, double Goal)[] cases =
    [
        ("call", "function call", 0.5),
        ("method", "method call", 0.5),
        ("read", "property read", 0.3),
        ("write", "property write", 0.3),
        ("make", "object creation and release", 0.5),
        ("operator", "addition of two vectors", 0.2),
        ("component", "read of a vector component", 0.3),
        ("make vector", "vector creation and release", 0.5),
        ("call back", "call of a script function from C#", 1.0),
    ];

    public override void Run()
    {
        StartInterpreter(BoundaryModule.Module, VoskMathModule.Module);
        ScriptModules.Publish(typeof(Thing).Assembly);
        string modules =
            "{'C#': (__import__('boundary'), __import__('vosk_math')), 'exported': (exported(), __import__('vosk_math'))";
        string? directory = BuildPybind();
        modules += directory is null
            ? "}"
            : $", 'C++': (__import__('sys').path.append({Quote(directory)}), __import__('pybind_boundary'))[1:] * 2}}";
        var times = Evaluate<Dictionary<string, double>>("Interpreter/boundary.py", $"measure({modules}, {Rounds})");
        if (directory is not null)
            Directory.Delete(directory, recursive: true);
        foreach (var (side, title) in new[] { ("C#", "native module"), ("exported", "exported class") })
        {
            Console.WriteLine($"  {title}:");
            foreach (var (name, description, goal) in cases)
            {
                double time = times[$"{name}/{side}"];
                if (times.TryGetValue($"{name}/C++", out double referenceTime))
                    Report($"  {description}, {time:F0} ns", time / referenceTime, "x pybind11", goal);
                else
                    Report("  " + description, time, "ns");
            }
        }
    }

    /// <summary>Compiles the C++ module and returns its directory, or null if it cannot be compiled.</summary>
    static string? BuildPybind()
    {
        string directory = Path.Combine(Path.GetTempPath(), $"pybind-boundary-{PythonLibrary.Version}-{Environment.ProcessId}");
        Directory.CreateDirectory(directory);
        string source = Path.Combine(AppContext.BaseDirectory, "Interpreter", "pybind.cpp");
        string headers = $"/usr/include/python{PythonLibrary.Version}";
        string[] arguments =
        [
            .. "-O3 -DNDEBUG -std=c++17 -flto=auto -fvisibility=hidden -shared -fPIC -s".Split(' '),
            $"-I{headers}",
            source,
            "-o",
            Path.Combine(directory, "pybind_boundary.so"),
        ];
        try
        {
            using Process compiler = Process.Start(new ProcessStartInfo("g++", arguments) { RedirectStandardError = true })!;
            string errors = compiler.StandardError.ReadToEnd();
            compiler.WaitForExit();
            if (compiler.ExitCode == 0)
                return directory;
            Directory.Delete(directory, recursive: true);
            Console.WriteLine($"  No comparison with C++: pybind11-dev or libpython3-dev is missing ({errors.Split('\n')[0]}).");
        }
        catch (System.ComponentModel.Win32Exception)
        {
            Console.WriteLine("  No comparison with C++: g++ is missing.");
        }
        return null;
    }

    static string Quote(string text) => "'" + text.Replace("\\", "\\\\").Replace("'", "\\'") + "'";
}
