using Engine;
using Engine.UI;
using EngineTests.Rendering;

namespace UITests;

public sealed class TextGeneratorTests : DrawingTest
{
    static readonly TextSettings settings = new()
    {
        Font = Font.standard,
        Size = 20f,
        Color = Color.white,
        IsRich = true,
        Wraps = true,
        Truncates = true,
        LineSpacing = 1f,
        PixelsPerUnit = 1f,
    };

    readonly TextGenerator generator = new();

    /// <summary>Tests which characters are drawn: neither tags nor white space.</summary>
    [Theory]
    [InlineData("a b\tc\n d", "abcd")]
    [InlineData("<color=red>a<b>b</b></color> <size=30>c</size>", "abc")]
    [InlineData("<b>a<i>b</b>c</i>", "abc")]
    [InlineData("<b>a", "<b>a")]
    [InlineData("a</b><i>b</i>", "a</b>b")]
    [InlineData("<color=nothing>a</color>", "<color=nothing>a</color>")]
    [InlineData("<size=-4>a</size><size=NaN>b</size>", "<size=-4>a</size><size=NaN>b</size>")]
    [InlineData("1 < 2 > 1 <>", "1<2>1<>")]
    [InlineData("x<quad size=24 width=0.5 height=0.5 />y<quad/>", "x<y<")]
    [InlineData("<quad <quad/>", "<quad<")]
    public void DrawnCharactersHaveQuadsWithSourceIndex(string text, string expected)
    {
        generator.Generate(text, settings);
        string drawnCharacters = "";
        foreach (TextQuad quad in generator.Quads)
            drawnCharacters += text[quad.Source];
        Assert.Equal(expected, drawnCharacters);
        generator.Generate(text, settings with { IsRich = false });
        Assert.Equal(text.Count(character => !char.IsWhiteSpace(character)), generator.Quads.Length);
    }

    /// <summary>
    /// A character outside of the Basic Multilingual Plane consists of two chars and has one quad. No font contains this
    /// character.
    /// </summary>
    [Fact]
    public void MissingGlyphIsLoggedOnceAndEmpty()
    {
        const string Text = "a\U000F0000\U000F0000b";
        generator.Generate(Text, settings);
        Assert.Contains("U+F0000", TakeProblem());
        Assert.Equal([0, 1, 3, 5], generator.Quads.ToArray().Select(quad => quad.Source));
        Assert.Equal(0f, generator.Quads[1].Area.width);
        Assert.True(generator.Quads[3].Area.x > 2 * settings.Size);
    }

    [Theory]
    [InlineData("他说：“天黑以前别过河。”(真的)", 100f)]
    [InlineData("Ask him about the lighthouse", 110f)]
    [InlineData("Donaudampfschifffahrtsgesellschaft", 90f)]
    [InlineData("<size=10>-</size> MMMMMMMMMMMMMMMMMMMMMMMM", 200f)]
    [InlineData("一<size=40>大</size>行\n\n短", 300f)]
    public void TextFitsIntoItsPreferredSize(string text, float width)
    {
        TextSettings layoutSettings = settings with { Area = new(0f, 0f, width, 0f) };
        float height = generator.GetPreferredHeight(text, layoutSettings);
        generator.Generate(text, settings with { Area = new(0f, 0f, width, height) });
        Assert.Equal(text.Length, generator.VisibleCharacters);
        foreach (TextQuad quad in generator.Quads)
            Assert.True(quad.Area.xMin >= -2f && quad.Area.xMax <= width + 2f, $"{quad}");

        // A line with exactly its preferred width is not wrapped.
        float preferredWidth = generator.GetPreferredWidth(text, layoutSettings);
        int lines = text.Count(character => character == '\n') + 1;
        float lineHeight = generator.GetPreferredHeight("x", settings);
        float unwrappedHeight = generator.GetPreferredHeight(text, settings with { Area = new(0f, 0f, preferredWidth, 0f) });
        Assert.True(unwrappedHeight < (lines + 1.5f) * lineHeight, $"{unwrappedHeight}");

        // If the height is too small for the last line, the characters of this line are not visible.
        generator.Generate(text, settings with { Area = new(0f, 0f, width, height - 5f) });
        Assert.InRange(generator.VisibleCharacters, 1, text.Length - 1);
        Assert.InRange(generator.Quads[^1].Source, 0, generator.VisibleCharacters - 1);
    }

    /// <summary>No line starts with a closing mark or ends with an opening mark, and no word is split.</summary>
    [Theory]
    [InlineData(true, "说：|“天|黑”|以|前 |go |home（真|的）。")]
    [InlineData(false, "说：“天|黑”|以|前 |go |home（真|的）。")]
    public void LineBreaksFollowPunctuationAndWords(bool usesLibrary, string expected)
    {
        const string Text = "说：“天黑”以前 go home（真的）。";
        var breaks = new byte[Text.Length];
        if (usesLibrary)
            LineBreaks.Find(Text, breaks);
        else
            LineBreaks.FindWithoutLibrary(Text, breaks);
        string actual = string.Concat(
            Text.Select((character, i) => breaks[i] == LineBreaks.Allowed ? $"{character}|" : $"{character}")
        );
        Assert.Equal(expected, actual);
    }

    /// <summary>
    /// The size of the glyphs in the atlas must be limited even if the font size is invalid or the line is extremely wide.
    /// </summary>
    [Theory]
    [InlineData(20f, 1e10f)]
    [InlineData(float.NaN, 100f)]
    [InlineData(float.PositiveInfinity, 100f)]
    public void GlyphSizeIsLimitedForAtlas(float size, float width)
    {
        TextSettings layoutSettings = settings with
        {
            Size = size,
            Area = new(0f, 0f, width, 0f),
            Alignment = Alignment.UpperRight,
        };
        generator.GetPreferredWidth("to a", layoutSettings);
        generator.Generate("to a", layoutSettings);
        Assert.Equal(3, generator.Quads.Length);
        Assert.All(generator.Quads.ToArray(), quad => Assert.InRange(quad.Texels.width, 1, 300));
    }

    [Theory]
    [InlineData("go 🇫🇷 now")]
    [InlineData("go \uFFFF now")]
    public void FlagsAndInvalidCharactersAllowLineBreaks(string text)
    {
        var breaks = new byte[text.Length];
        LineBreaks.Find(text, breaks);
        Assert.Equal([2, text.LastIndexOf(' ')], Enumerable.Range(0, text.Length).Where(i => breaks[i] == LineBreaks.Allowed));
    }

    /// <summary>Glyphs are aligned to pixels at every scale. Glyphs of a fallback font do not change the line height.</summary>
    [Theory]
    [InlineData(1f)]
    [InlineData(0.6666667f)]
    [InlineData(1.37f)]
    public void GlyphsAreAlignedToPixelsAtAnyScale(float pixelsPerUnit)
    {
        TextSettings layoutSettings = settings with { Area = new(-50.3f, -20.7f, 200f, 60f), PixelsPerUnit = pixelsPerUnit };
        generator.Generate("Letters 字 on pixels", layoutSettings);
        foreach (TextQuad quad in generator.Quads)
        {
            Assert.Equal(quad.Texels.width, quad.Area.width * pixelsPerUnit, 3);
            AssertInteger((quad.Area.xMin + 50.3f) * pixelsPerUnit);
            AssertInteger((quad.Area.yMin + 20.7f) * pixelsPerUnit);
        }
        // Only the second file of the default fonts contains this ligature.
        Assert.Equal(generator.GetPreferredHeight("a", layoutSettings), generator.GetPreferredHeight("aﬗ", layoutSettings));

        static void AssertInteger(float number) => Assert.Equal(MathF.Round(number), number, 2);
    }
}
