namespace Modules.Tests.XLog;

/// <summary>
/// A collection for tests that change the state of the whole process, such as the default log. They run one by one after all
/// other tests.
/// </summary>
[CollectionDefinition(Name, DisableParallelization = true)]
public class ExclusiveCollection
{
    public const string Name = "alone";
}
