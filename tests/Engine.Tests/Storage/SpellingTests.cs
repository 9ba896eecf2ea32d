using Engine;

namespace EngineTests.Storage;

public class SpellingTests
{
    [Theory]
    [InlineData("_BaseColour", "_BaseColor")]
    [InlineData("smothness", "_Smoothness")]
    [InlineData("_BaseMpa", "_BaseMap")]
    [InlineData("_Wind", null)]
    public void TheNearestNameIsMeantIfAnyIsNear(string name, string? meant) =>
        Assert.Equal(meant, Spelling.Nearest(name, ["_BaseMap", "_BaseColor", "_Smoothness"]));
}
