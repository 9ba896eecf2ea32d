/*
 * Checks that Spelling.FindNearest suggests a known name for a letter too many, missing letters or
 * swapped ones, and returns null if nothing is close enough.
 */
using Engine;

namespace EngineTests.Storage;

public class SpellingTests
{
    [Theory]
    [InlineData("_BaseColour", "_BaseColor")]
    [InlineData("smothness", "_Smoothness")]
    [InlineData("_BaseMpa", "_BaseMap")]
    [InlineData("_Wind", null)]
    public void NearestNameIsSuggestedIfSimilar(string name, string? expected) =>
        Assert.Equal(expected, Spelling.FindNearest(name, ["_BaseMap", "_BaseColor", "_Smoothness"]));
}
