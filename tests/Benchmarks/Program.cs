using Benchmarks;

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
            $"no benchmark named {name}; there are: {string.Join(", ", all.Select(benchmark => benchmark.Name))}"
        );
        return 2;
    }
}

foreach (var benchmark in all.Where(benchmark => args.Length == 0 || args.Contains(benchmark.Name)))
{
    Console.WriteLine(benchmark.Name);
    benchmark.Run();
}
return 0;
