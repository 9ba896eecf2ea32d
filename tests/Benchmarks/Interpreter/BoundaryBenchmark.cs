using System.Diagnostics;
using Interpreter.CApi;
using Modules.VoskMath;
using ScriptHost;

namespace Benchmarks.Interpreter;

/// <summary>
/// What scripts pay for calling C# and C# for calling scripts, beside the same functions in C++ through pybind11: once for a
/// module written for scripts, once for an exported class. All run in one interpreter and take turns, so that a busy machine
/// slows all. Without a C++ compiler and pybind11 only the times are reported.
/// </summary>
public sealed class BoundaryBenchmark : ScriptBenchmark
{
    const int Rounds = 9;

    /// <summary>The most that each case may cost, in times of pybind11.</summary>
    static readonly (string Case, string What, double Goal)[] cases =
    [
        ("call", "a script calls a function", 0.5),
        ("method", "a script calls a method", 0.5),
        ("read", "a script reads a property", 0.3),
        ("write", "a script writes a property", 0.3),
        ("make", "a script makes and drops an object", 0.5),
        ("operator", "a script adds two vectors", 0.2),
        ("component", "a script reads a vector's x", 0.3),
        ("make vector", "a script makes and drops a vector", 0.5),
        ("call back", "C# calls a script function", 1.0),
    ];

    public override void Run()
    {
        StartInterpreter(BoundaryModule.Module, VoskMathModule.Module);
        ScriptModules.Publish(typeof(Thing).Assembly);
        string modules =
            "{'C#': (__import__('boundary'), __import__('vosk_math')), 'exported': (exported(), __import__('vosk_math'))";
        string? folder = BuildPybind();
        modules += folder is null
            ? "}"
            : $", 'C++': (__import__('sys').path.append({Quote(folder)}), __import__('pybind_boundary'))[1:] * 2}}";
        var times = Evaluate<Dictionary<string, double>>("Interpreter/boundary.py", $"measure({modules}, {Rounds})");
        if (folder is not null)
            Directory.Delete(folder, recursive: true);
        foreach (var (side, title) in new[] { ("C#", "with a module in C#"), ("exported", "with an exported class") })
        {
            Console.WriteLine($"  {title}:");
            foreach (var (name, what, goal) in cases)
            {
                double own = times[$"{name}/{side}"];
                if (times.TryGetValue($"{name}/C++", out double other))
                    Report($"  {what}, {own:F0} ns", own / other, "x pybind11", goal);
                else
                    Report("  " + what, own, "ns");
            }
        }
    }

    /// <summary>Compiles the C++ side; null where that cannot be done.</summary>
    static string? BuildPybind()
    {
        string folder = Path.Combine(Path.GetTempPath(), $"pybind-boundary-{PythonLibrary.Version}-{Environment.ProcessId}");
        Directory.CreateDirectory(folder);
        string source = Path.Combine(AppContext.BaseDirectory, "Interpreter", "pybind.cpp");
        string headers = $"/usr/include/python{PythonLibrary.Version}";
        string[] arguments =
        [
            .. "-O3 -DNDEBUG -std=c++17 -flto=auto -fvisibility=hidden -shared -fPIC -s".Split(' '),
            $"-I{headers}",
            source,
            "-o",
            Path.Combine(folder, "pybind_boundary.so"),
        ];
        try
        {
            using Process compiler = Process.Start(new ProcessStartInfo("g++", arguments) { RedirectStandardError = true })!;
            string complaint = compiler.StandardError.ReadToEnd();
            compiler.WaitForExit();
            if (compiler.ExitCode == 0)
                return folder;
            Directory.Delete(folder, recursive: true);
            Console.WriteLine($"  no comparison: pybind11-dev or libpython3-dev is missing ({complaint.Split('\n')[0]})");
        }
        catch (System.ComponentModel.Win32Exception)
        {
            Console.WriteLine("  no comparison: g++ is missing");
        }
        return null;
    }

    static string Quote(string text) => "'" + text.Replace("\\", "\\\\").Replace("'", "\\'") + "'";
}
