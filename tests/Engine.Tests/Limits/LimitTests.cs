/*
 * Checks that both ends of a limit's range are allowed and that the nearest values outside it
 * throw a full explanation.
 */
using Engine;

namespace EngineTests.Limits;

public class LimitTests
{
    [Theory]
    [InlineData(0, null)]
    [InlineData(4000, null)]
    [InlineData(4001, "4,001 eggs are not allowed. The number must be from 0 to 4,000.")]
    [InlineData(-1, "-1 eggs are not allowed. The number must be from 0 to 4,000.")]
    public void ValueOutsideLimitThrowsExplanation(long amount, string? expectedError)
    {
        var eggs = new Limit(4000, "eggs");
        // Record.Exception returns null if nothing is thrown, which matches the allowed amounts.
        Assert.Equal(expectedError, Record.Exception(() => eggs.Check(amount))?.Message);
    }
}
