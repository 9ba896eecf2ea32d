using Engine;
using Engine.UI;
using EngineTests.Rendering;

namespace UITests;

public sealed class LabelTests : UITest
{
    /// <summary>One of each, small letters in light and dark, and what is no tag.</summary>
    [Fact]
    public void TagsChangeHowATextLooks()
    {
        Resize(640, 400);
        Write(
            0f,
            100f,
            600f,
            180f,
            "<color=#FFD060>渡口的老船夫说：</color>“天黑以前<b>别过河</b>。”Ask <i>him</i> about the <color=lightblue><b>old <i>light</i>house</b></color>, "
                + "<size=36>大</size><size=14>小 small</size> <quad size=24 width=0.5 height=0.5 /> beside <color=#f0f>what <size=30>is</size> nested</color> "
                + "and <unknown>, a < b, <b>never closed."
        );
        Image paper = Add<Image>(0f, -95f, 600f, 170f);
        paper.color = new(0.96f, 0.94f, 0.88f);
        for (int i = 0; i < 5; i++)
        {
            Label dark = Write(-150f, -35f - i * 30f, 280f, 30f, "Small letters 小字也清楚 " + (10 + i * 2));
            (dark.fontSize, dark.color) = (10f + i * 2f, new(0.1f, 0.1f, 0.12f));
        }
        Add<Image>(150f, -95f, 300f, 170f).color = new(0.1f, 0.1f, 0.12f);
        for (int i = 0; i < 5; i++)
        {
            Label light = Write(150f, -35f - i * 30f, 280f, 30f, "Small letters 小字也清楚 " + (10 + i * 2));
            light.fontSize = 10f + i * 2f;
        }
        Reference.Check(DrawFrame(), "Tags");
    }

    Label Write(float x, float y, float width, float height, string text)
    {
        Label label = Add<Label>(x, y, width, height);
        label.text = text;
        return label;
    }
}
