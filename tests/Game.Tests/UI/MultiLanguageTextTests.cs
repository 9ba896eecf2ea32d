/*
 * Tests a text label that mixes characters with icons written as codes such as [%3], and a
 * countdown that writes to such a label. Icon codes become quad tags, whose size and vertices the
 * label then uses for layout, for cutting long text and for gradual display. The drawing test
 * needs a frame after each change, since VertexCounter sees only rebuilt meshes, while the other
 * tests read the strings directly.
 */
using Ambrix.XMultilanguage;
using Engine;
using Engine.Rendering;
using Engine.UI;
using EngineTests.Rendering;

namespace GameTests;

public sealed class MultiLanguageTextTests : UITest
{
    readonly MultiLanguageText label;

    public MultiLanguageTextTests()
    {
        Resize(320, 180);
        label = Add<MultiLanguageText>(0f, 0f, 300f, 60f);
    }

    /// <summary>
    /// The quad size is 24 times EmojiSize, so 1.0625 gives 25.5. Codes without a number, without
    /// the percent sign or with a space stay as they are.
    /// </summary>
    [Theory]
    [InlineData("a[%3]b", "a<quad size=24 width=0.5 height=0.5 />b")]
    [InlineData("[%][3][%x][ %3]", "[%][3][%x][ %3]")]
    public void IconCodesAreReplacedByQuadTags(string text, string expected)
    {
        Assert.Equal(text, label.GetEmojiStr(text));
        label._EmojiData = CreateIcons();
        Assert.Equal(expected, label.GetEmojiStr(text));
        label.EmojiSize = 1.0625f;
        Assert.Equal(expected.Replace("=24", "=25.5"), label.GetEmojiStr(text));
        label.supportRichText = false;
        Assert.Equal(text, label.GetEmojiStr(text));
    }

    /// <summary>
    /// An icon appears completely with its first vertex, a character with its last one. A missing icon leaves a gap.
    /// </summary>
    [Fact]
    public void TextAndIconsAppearByMaskProgress()
    {
        VertexCounter vertexCounter = label.sceneObject.AddComponent<VertexCounter>();
        label._EmojiData = CreateIcons();
        label.text = "[%0]<b>火 a</b>[%1]\n<size=14>[%2]小</size>[%77]<color=#80FF80>[%3]绿</color>";
        Frame.Run(0.0);
        Assert.Contains("77", TakeProblem());
        Reference.Check(Device.Screen, "Icons");
        // Four characters and five icon codes make nine quads of four vertices. The missing icon
        // 77 counts, the space does not.
        Assert.Equal(9 * 4, vertexCounter.Count);

        // Progress is a share of the 36 vertices, rounded up. At 0.34 it is 12.24, so 13: three
        // quads are complete at 12, and the next is an icon, which shows with its first vertex. At
        // 0.18 only 7 of the 8 vertices needed for the second quad are reached.
        foreach (
            var (progress, quads) in ((float, int)[])[(0f, 1), (0.18f, 1), (0.2f, 2), (0.34f, 4), (0.9f, 8), (1f, 9), (-1f, 0)]
        )
        {
            label.MaskProgress = progress;
            Frame.Run(0.0);
            Assert.Equal((progress, quads * 4), (progress, vertexCounter.Count));
        }
    }

    /// <summary>The label has exactly the size of the expected text.</summary>
    [Theory]
    [InlineData("<b>abcdef</b>", "<b>abc...</b>")]
    [InlineData("ab[%1]cdefgh", "ab[%1]...")]
    [InlineData("ab<color=red>cd</color>efghij<i>k</i>", "ab<color=red>cd</color>e...<i></i>")]
    [InlineData("天黑以前别过河", "天黑以...")]
    [InlineData("short", "short")]
    public void TooLongTextEndsWithEllipsis(string text, string expected)
    {
        label._EmojiData = CreateIcons();
        // Icon codes are measured as quad tags, and the large width limit keeps the text on one
        // line.
        Vector2 size = label.GetPreferredSizeByWidth(label.GetEmojiStr(expected), 1000f);
        label.rectTransform.sizeDelta = size;
        label._AutoCut = true;
        label.text = text;
        Assert.Equal(expected, label.text);
        // Each reading of the text has to fit the full string to the current size again, so the
        // cut must not replace the stored text.
        label.rectTransform.sizeDelta = new(size.x, 3f);
        Assert.Equal("...", label.text);
        label.truncates = false;
        Assert.Equal(text, label.text);
        label.truncates = true;
        label.rectTransform.sizeDelta = new(1000f, size.y);
        Assert.Equal(text, label.text);
    }

    [Fact]
    public void ClosingTagCanBeSingleCharacter()
    {
        var tagEnds = new Dictionary<int, int>();
        // The keys are the positions of the closing mark in the text, here 1 and 3.
        MultiLanguageText.SetDic("a|b|", "<", "|", tagEnds);
        Assert.Equal([1, 3], tagEnds.Keys);
    }

    /// <summary>
    /// Tags go only when they are complete and closed. In the third case &lt;b&gt; has no end and
    /// stays, while the space is still removed.
    /// </summary>
    [Theory]
    [InlineData("<color=#f00>a b</color>c", "abc")]
    [InlineData("<b>a<i>b</i></b> <size=3>c</size>", "abc")]
    [InlineData("<b>a <c", "<b>a<c")]
    [InlineData("<", "<")]
    [InlineData("<color=</color>", "<color=</color>")]
    public void PureTextExcludesTagsAndSpaces(string text, string expected) => Assert.Equal(expected, label.GetPureStr(text));

    [Fact]
    public void CountdownDeactivatesAtZero()
    {
        countdown counter = new SceneObject("Counter").AddComponent<countdown>();
        (counter.count_down, counter.node) = (2, label);
        counter.ChangeCountDown();
        Assert.Equal(("1", true), (label.text, counter.sceneObject.activeSelf));
        counter.ChangeCountDown();
        Assert.Equal(("0", false), (label.text, counter.sceneObject.activeSelf));
        // Activating the object again restarts the countdown at its initial value of 2.
        counter.sceneObject.SetActive(true);
        Assert.Equal("2", label.text);
        counter.ChangeCountDown();
        Assert.Equal(("1", true), (label.text, counter.sceneObject.activeSelf));
    }

    /// <summary>Creates four icons in plain colors.</summary>
    static EmojiData CreateIcons()
    {
        // Each icon is one pixel and covers half the sheet in both directions. Point filtering
        // keeps neighbouring colours from mixing.
        var sheet = new Texture2D(2, 2) { filterMode = FilterMode.Point };
        sheet.SetPixels([Color.red, Color.yellow, Color.cyan, Color.white]);
        return new()
        {
            name = "icons",
            sheet = sheet,
            EmojiArr =
            [
                .. Enumerable
                    .Range(0, 4)
                    .Select(i => new EmojiInfo
                    {
                        x = i % 2 * 0.5f,
                        y = i / 2 * 0.5f,
                        size = 0.5f,
                    }),
            ],
        };
    }

    /// <summary>Counts the vertices that the label draws.</summary>
    sealed class VertexCounter : MeshEffect
    {
        public int Count { get; private set; }

        public override void ModifyMesh(MeshBuilder vh) => Count = vh.vertexCount;
    }
}
