using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;

namespace Benchmarks.Modules;

/// <summary>Measures the rate of HTTP requests over one connection, compared to an equivalent script with asyncio.</summary>
public sealed class HttpBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module);
        EchoBenchmark.Compare("HTTP requests", "http.py", "http", "10_000");
    }
}
