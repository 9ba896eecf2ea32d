using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;

namespace Benchmarks.Modules;

/// <summary>50,000 requests with their responses over one connection, beside the same in a script on asyncio.</summary>
public sealed class HttpBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module);
        EchoBenchmark.Compare("keep-alive requests", "http.py", "http", "10_000");
    }
}
