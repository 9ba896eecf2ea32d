using Xunit.Abstractions;
using Xunit.Sdk;

namespace Tests;

/// <summary>
/// Runs tests by their names, so that one which only fails behind another fails on every machine. With TEST_ORDER=N in the
/// environment they are shuffled by the number N instead, which finds those that lean on each other.
/// </summary>
public sealed class TestOrder : ITestCaseOrderer, ITestCollectionOrderer
{
    static readonly string? shuffle = Environment.GetEnvironmentVariable("TEST_ORDER");

    public IEnumerable<TTestCase> OrderTestCases<TTestCase>(IEnumerable<TTestCase> testCases)
        where TTestCase : ITestCase =>
        testCases.OrderBy(static test => Place(test.DisplayName)).ThenBy(static test => test.DisplayName, StringComparer.Ordinal);

    public IEnumerable<ITestCollection> OrderTestCollections(IEnumerable<ITestCollection> testCollections) =>
        testCollections
            .OrderBy(static collection => Place(collection.DisplayName))
            .ThenBy(static collection => collection.DisplayName, StringComparer.Ordinal);

    static uint Place(string name)
    {
        uint hash = 0;
        if (shuffle != null)
        {
            hash = 2166136261;
            foreach (char letter in shuffle + name)
                hash = (hash ^ letter) * 16777619;
        }
        return hash;
    }
}
