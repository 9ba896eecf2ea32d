namespace Modules.Tests.XLog;

/// <summary>
/// For tests that change what the whole process shares, such as the default log: they run one by one after all others.
/// </summary>
[CollectionDefinition(Name, DisableParallelization = true)]
public class AloneCollection
{
    public const string Name = "alone";
}
