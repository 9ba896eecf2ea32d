using System.Diagnostics;
using Benchmarks;
using Tests;

TestProcess.Prepare();

// Runs the benchmarks whose names are given, or all: ./bench [NAME...]
var all = typeof(Benchmark)
    .Assembly.GetTypes()
    .Where(type => type.IsSubclassOf(typeof(Benchmark)) && !type.IsAbstract)
    .Select(type => (Benchmark)Activator.CreateInstance(type)!)
    .OrderBy(benchmark => benchmark.Name, StringComparer.Ordinal)
    .ToList();

foreach (string name in args)
{
    if (all.All(benchmark => benchmark.Name != name))
    {
        Console.Error.WriteLine(
            $"There is no benchmark {name}. Available benchmarks: {string.Join(", ", all.Select(benchmark => benchmark.Name))}"
        );
        return 2;
    }
}

if (args.Length == 1)
{
    Console.WriteLine(args[0]);
    all.Single(benchmark => benchmark.Name == args[0]).Run();
    return 0;
}

// Run each benchmark in a separate process, so that they do not affect each other.
bool good = true;
foreach (string name in args.Length > 0 ? args : all.Select(benchmark => benchmark.Name))
{
    using var run = Process.Start(Environment.ProcessPath!, [name]);
    run.WaitForExit();
    good &= run.ExitCode == 0;
}
return good ? 0 : 1;
