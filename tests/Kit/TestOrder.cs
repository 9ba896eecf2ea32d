using Xunit.Sdk;
using Xunit.v3;

namespace Tests;

/// <summary>
/// Runs tests in the order of their names, so that the order is the same on every computer. If the environment variable
/// TEST_ORDER is set, its value is the seed of a random order, which reveals tests that depend on each other.
/// </summary>
public sealed class TestOrder : ITestCollectionOrderer, ITestMethodOrderer, ITestCaseOrderer
{
    static readonly string? seed = Environment.GetEnvironmentVariable("TEST_ORDER");

    public IReadOnlyCollection<T> OrderTestCollections<T>(IReadOnlyCollection<T> testCollections)
        where T : ITestCollection => Order(testCollections, static collection => collection.TestCollectionDisplayName);

    public IReadOnlyCollection<T?> OrderTestMethods<T>(IReadOnlyCollection<T?> testMethods)
        where T : notnull, ITestMethod => Order(testMethods, static method => method!.MethodName);

    public IReadOnlyCollection<T> OrderTestCases<T>(IReadOnlyCollection<T> testCases)
        where T : notnull, ITestCase => Order(testCases, static test => test.TestCaseDisplayName);

    static T[] Order<T>(IReadOnlyCollection<T> all, Func<T, string> getName) =>
        [.. all.OrderBy(item => GetSortKey(getName(item))).ThenBy(getName, StringComparer.Ordinal)];

    static uint GetSortKey(string name)
    {
        uint hash = 0;
        if (seed != null)
        {
            hash = 2166136261;
            foreach (char character in seed + name)
                hash = (hash ^ character) * 16777619;
        }
        return hash;
    }
}
