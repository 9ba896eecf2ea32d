/*
 * Checks how the client's command line becomes an Options value, and the exact messages for
 * arguments that it rejects.
 */
using Client;

namespace ClientTests;

public class OptionsTests
{
    /// <summary>
    /// The option -pellixClientRole is skipped together with its value, so "left" causes no error.
    /// </summary>
    [Fact]
    public void OptionsAreParsedInAnyOrder() =>
        Assert.Equal(
            new Options("a.py", true, 3),
            Options.Parse(["--frames", "3", "-pellixClientRole", "left", "--offscreen", "--boot", "a.py"])
        );

    [Theory]
    [InlineData("--link")]
    [InlineData("--link", "")]
    public void EmptyLinkIsIgnored(params string[] args) => Assert.Equal(new(), Options.Parse(args));

    /// <summary>
    /// The first string is the expected message, the others are the arguments. A missing value is
    /// reported like an unusable one.
    /// </summary>
    [Theory]
    [InlineData("There is no option --help, only --boot FILE, --link LINK, --offscreen and --frames N.", "--offscreen", "--help")]
    [InlineData("--boot needs the name of a file.", "--boot")]
    [InlineData("--boot needs the name of a file.", "--boot", "")]
    [InlineData("--frames needs a number above 0.", "--frames", "0")]
    [InlineData("--frames needs a number above 0.", "--frames")]
    public void InvalidOptionIsReported(string message, params string[] args) =>
        Assert.Equal(message, Assert.Throws<ArgumentException>(() => Options.Parse(args)).Message);
}
