/*
 * Checks how labels are drawn, from rich text and scaling to the glyph atlas and very long texts.
 * The tests create labels with AddLabel or Add, render with DrawFrame and then compare pixels or
 * inspect the label's mesh, in which each drawn character has four vertices. Glyphs enter the
 * shared GlyphAtlas while frames are drawn, so several tests depend on the number of frames
 * between a change and its check.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;
using EngineTests.UI;
using Tests;

namespace UITests;

public sealed class LabelTests : UITest
{
    /// <summary>Renders every tag, small text on light and dark backgrounds, and text that only resembles tags.</summary>
    [Fact]
    public void RichTextMatchesReferenceImage()
    {
        Resize(640, 400);
        AddLabel(
            0f,
            100f,
            600f,
            180f,
            "<color=#FFD060>渡口的老船夫说：</color>“天黑以前<b>别过河</b>。”Ask <i>him</i> about the <color=lightblue><b>old <i>light</i>house</b></color>, "
                + "<size=36>大</size><size=14>小 small</size> <quad size=24 width=0.5 height=0.5 /> beside <color=#f0f>what <size=30>is</size> nested</color> "
                + "and <unknown>, a < b, <b>never closed."
        );
        Image lightBackground = Add<Image>(0f, -95f, 600f, 170f);
        lightBackground.color = new(0.96f, 0.94f, 0.88f);
        for (int i = 0; i < 5; i++)
        {
            Label darkLabel = AddLabel(-150f, -35f - i * 30f, 280f, 30f, "Small letters 小字也清楚 " + (10 + i * 2));
            (darkLabel.fontSize, darkLabel.color) = (10f + i * 2f, new(0.1f, 0.1f, 0.12f));
        }
        // Created after the light background and therefore drawn over its right half, from 0 to
        // 300. The labels with the default color are placed there.
        Add<Image>(150f, -95f, 300f, 170f).color = new(0.1f, 0.1f, 0.12f);
        for (int i = 0; i < 5; i++)
        {
            Label lightLabel = AddLabel(150f, -35f - i * 30f, 280f, 30f, "Small letters 小字也清楚 " + (10 + i * 2));
            lightLabel.fontSize = 10f + i * 2f;
        }
        Reference.Check(DrawFrame(), "Tags");
    }

    [Theory]
    [InlineData(1f)]
    [InlineData(0.75f)]
    public void ScaledTextIsAsSharpAsLargerFont(float pixelsPerUnit)
    {
        canvas.referenceSize = new(Width / pixelsPerUnit, Height / pixelsPerUnit);
        Label large = AddLabel(0f, 0f, 200f, 80f, "渡口 sharp");
        large.fontSize = 36f;
        Color[] expected = PixelsOf(DrawFrame());
        // Removes the label at once, so that it cannot appear in the frames of the enlarged one.
        Engine.Object.DestroyImmediate(large.sceneObject);
        Label enlarged = AddLabel(0f, 0f, 100f, 40f, "渡口 sharp");
        enlarged.fontSize = 18f;
        enlarged.transform.localScale = new(2f, 2f, 1f);
        // Only the fourth frame is compared, which gives the label three frames to adapt to its
        // scale.
        for (int i = 0; i < 3; i++)
            DrawFrame();
        Assert.Equal(expected, PixelsOf(DrawFrame()));
    }

    /// <summary>Many labels, thousands of characters and many sizes fill the atlas. Unchanged labels keep their glyphs.</summary>
    [Fact]
    public void AtlasGrowsAndRemovesUnusedGlyphs()
    {
        Label unchangedLabel = AddLabel(0f, 60f, 250f, 60f, "停在这里 still here");
        Color[] expectedPixels = Pixels();
        int nextCharacter = 0x4E00;
        // Read after the first frame, so the glyphs of the unchanged label are already included.
        int initialHeight = GlyphAtlas.Texture.height;
        // The busy labels need a separate canvas. Changes on the same canvas would also update the unchanged label.
        Canvas other = new SceneObject("Other").AddComponent<Canvas>();
        other.referenceSize = Vector2.zero;
        // The glyphs exceed the capacity of the atlas.
        for (int iteration = 0; iteration < 45; iteration++)
        {
            // The upper edge is at -50, below the rows that Pixels compares. Each label shows 100
            // new characters in a new size for one frame, so its glyphs are unused soon after.
            Label changingLabel = Add<Label>(0f, -500f, 4000f, 900f, other);
            changingLabel.text = string.Concat(Enumerable.Range(nextCharacter, 100).Select(code => (char)code));
            changingLabel.fontSize = 40f + iteration;
            nextCharacter += 100;
            DrawFrame();
            Engine.Object.Destroy(changingLabel.sceneObject);
        }
        Assert.True(GlyphAtlas.Texture.height > initialHeight);
        Assert.True(GlyphAtlas.Texture.height <= 2048);
        Assert.Equal(expectedPixels, Pixels());
        // Changing the text and restoring it makes the label build its mesh again, this time with
        // the atlas in its current state.
        unchangedLabel.text = "停";
        unchangedLabel.text = "停在这里 still here";
        Assert.Equal(expectedPixels, Pixels());

        static Color[] Pixels() => PixelsOf(DrawFrame())[((Height - 70) * Width)..((Height - 10) * Width)];
    }

    [Fact]
    public void GlyphsOfHugeTextArePreparedOverSeveralFrames()
    {
        Label label = AddLabel(0f, 0f, 240f, 180f, "");
        label.truncates = false;
        // No other test uses glyphs of this size.
        label.fontSize = 27f;
        // The text repeats 3000 different characters. Without truncation, all 100,000 characters
        // have four vertices each, even those outside the label.
        label.text = string.Concat(Enumerable.Range(0, 100_000).Select(i => (char)(0x4E00 + i % 3000)));
        DrawFrame();
        Assert.Equal(400_000, label.Mesh.vertexCount);
        // Each frame prepares 1000 more glyphs. The quads of the others already exist but are
        // empty.
        Assert.Equal(1000, CountDrawnGlyphs(label));
        DrawFrame();
        Assert.Equal(2000, CountDrawnGlyphs(label));
        label.truncates = true;
        DrawFrame();
        // With truncation, only the characters that fit into the label remain, at most 250 here.
        Assert.InRange(label.Mesh.vertexCount, 4, 1000);

        // The first 3000 quads contain each character once. A quad without a glyph yet has its
        // opposite corners, vertices 0 and 2, at the same position.
        static int CountDrawnGlyphs(Label label) =>
            Enumerable.Range(0, 3000).Count(i => label.Mesh.Vertices[i * 4].position != label.Mesh.Vertices[i * 4 + 2].position);
    }

    /// <summary>
    /// The last line must look the same if the text above it has more vertices than a 16-bit index can address.
    /// </summary>
    [Fact]
    public void EndOfHugeTextIsDrawn()
    {
        Label label = AddLabel(0f, 0f, 240f, 180f, "the end");
        (label.truncates, label.alignment) = (false, Alignment.LowerLeft);
        Color[] expectedPixels = PixelsOf(DrawFrame());
        // Makes sure that the expected picture is not blank, because two blank pictures would also
        // be equal.
        Assert.Contains(expectedPixels, color => !color.Equals(expectedPixels[0]));
        // The letters need 20,000 * 4 = 80,000 vertices, more than the 65,536 that 16 bits can
        // address. The line breaks push them up out of the picture, while the lower alignment
        // keeps the last line in place.
        label.text = new string('m', 20_000) + new string('\n', 40) + "the end";
        Assert.Equal(expectedPixels, PixelsOf(DrawFrame()));
    }

    [Fact]
    public void MissingFontIsLoggedAndReplaced()
    {
        const string SignJson = """
            {
              "name": "sign",
              "components": [{ "Engine.UI.Label": { "text": "招牌", "font": "fonts/lost.ttf", "fontSize": 30 } }]
            }
            """;
        using var files = new TestFiles { { "sign.json", SignJson } };
        SceneObject stored = Resources.Load<SceneObject>("sign.json")!;
        Assert.Contains("fonts/lost.ttf", TakeProblem());
        Label label = Engine.Object.Instantiate(stored, canvas.transform).GetComponent<Label>()!;
        DrawFrame();
        // Two characters with four vertices each show that another font provides the glyphs. Each
        // is as wide as the font size, so the preferred width is 2 * 30 = 60.
        Assert.Equal(8, label.Mesh.vertexCount);
        Assert.Equal(60f, label.preferredWidth, 3);
    }

    Label AddLabel(float x, float y, float width, float height, string text)
    {
        Label label = Add<Label>(x, y, width, height);
        label.text = text;
        return label;
    }
}
