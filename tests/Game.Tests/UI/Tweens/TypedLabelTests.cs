/*
 * Tests how a label's text is typed step by step by VoskTween.DoText. The tests look at the tween
 * from different sides: one sets its times by hand and updates it directly, one asks it for a
 * given number of steps, and others let frames run and look at the label or at drawn pixels.
 * DoText empties the label at once, and the tween's Count is the number of steps.
 */
using Engine;
using Engine.UI;
using VoskEngine;

namespace GameTests.Tweens;

public sealed class TypedLabelTests : UITest
{
    /// <summary>
    /// The first expected text is the empty one before any step. Closed tags take no step and
    /// appear in pairs, and "[%12]" or an emoji is one step. A tag without its end is typed
    /// character by character, so "&lt;b&gt;a" takes four steps. If tags overlap, partial texts
    /// close them in proper order, but the complete text is shown as it was given.
    /// </summary>
    [Theory]
    [InlineData("<b>ab</b>", "", "<b>a</b>", "<b>ab</b>")]
    [InlineData("<b><i>ab</i></b>c", "", "<b><i>a</i></b>", "<b><i>ab</i></b>", "<b><i>ab</i></b>c")]
    [InlineData(
        "x<color=#ff0000>re</color>y",
        "",
        "x",
        "x<color=#ff0000>r</color>",
        "x<color=#ff0000>re</color>",
        "x<color=#ff0000>re</color>y"
    )]
    [InlineData("<b>a</b>,<b>c</b>", "", "<b>a</b>", "<b>a</b>,", "<b>a</b>,<b>c</b>")]
    [InlineData(
        "<size=9>a<size=8>b</size>c</size>",
        "",
        "<size=9>a</size>",
        "<size=9>a<size=8>b</size></size>",
        "<size=9>a<size=8>b</size>c</size>"
    )]
    [InlineData("a<br", "", "a", "a<", "a<b", "a<br")]
    [InlineData("<b>a", "", "<", "<b", "<b>", "<b>a")]
    [InlineData("好😀", "", "好", "好😀")]
    [InlineData("a[%12]b[", "", "a", "a[%12]", "a[%12]b", "a[%12]b[")]
    [InlineData("<link=u>ab</link>", "", "<link=u>a</link>", "<link=u>ab</link>")]
    [InlineData("<b>a<color=red>b</b>c</color>", "", "<b>a</b>", "<b>a<color=red>b</color></b>", "<b>a<color=red>b</b>c</color>")]
    public void TextAppearsCharacterByCharacterWithClosedTags(string text, params string[] expectedTexts)
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        label.text = "before";
        TextEntity tween = VoskTween.DoText(label, text, 1f)!;
        Assert.Equal(("", expectedTexts.Length - 1), (label.text, tween.Count));
        var texts = new List<string>();
        for (int i = 0; i < expectedTexts.Length; i++)
        {
            tween.InitTime(1f);
            // Places the current time in the middle of a step, so that rounding cannot move it
            // into a neighbouring one. With 2 steps and i = 1, 0.75 of the time has passed, which
            // is 1.5 steps and shows one. For the last text the time is past the end.
            tween.StartTime = Time.time - (i + 0.5f) / tween.Count;
            tween.EndTime = tween.StartTime + 1f;
            VoskTween.UpdateText(tween);
            texts.Add(label.text);
        }
        Assert.Equal(expectedTexts, texts);
    }

    /// <summary>Players can enter any text. A search through the whole remainder for each tag would take minutes here.</summary>
    [Fact]
    public void ThousandsOfTagsAreParsedQuickly()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        const int TagCount = 50_000;
        string openTags = string.Concat(Enumerable.Repeat("<b>", TagCount)),
            closeTags = string.Concat(Enumerable.Repeat("</b>", TagCount));
        string brackets = string.Concat(Enumerable.Repeat("<color=[%", TagCount));
        TextEntity tween = VoskTween.DoText(label, openTags + "ab" + closeTags + brackets, 1f)!;
        // The 50,000 pairs of b tags take no steps, so two are left for "ab". The brackets are
        // never closed, so their 9 characters each count: 450,002 steps in total.
        Assert.Equal(2 + brackets.Length, tween.Count);
        tween.TypeUpTo(1);
        Assert.Equal(openTags + "a" + closeTags, tween.TxtBuilder.ToString());
    }

    [Fact]
    public void LabelShowsCompleteTextAtEnd()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        // Without rich text the tags are ordinary characters: the text has 8 steps, and half of
        // the time shows "<b>a" with no closing tag added.
        label.supportRichText = false;
        int completedCount = 0;
        VoskTween.DoText(label, "<b>a</b>", 0.5f)!.CompleteCallBack = () => completedCount++;
        Frame.Run(0.25);
        Assert.Equal(("<b>a", 0), (label.text, completedCount));
        Frame.Run(0.5);
        Assert.Equal(("<b>a</b>", 1), (label.text, completedCount));

        VoskTween.DoText(label, "gone", 0.5f);
        Engine.Object.DestroyImmediate(label.sceneObject);
        // The tween is still running when its label is destroyed; the next frame has to get by
        // without it. Starting a tween on the destroyed label gives null.
        Frame.Run(0.25);
        Assert.Null(VoskTween.DoText(label, "gone", 0.5f));
    }

    /// <summary>The text must also appear if it shares a batch with another label.</summary>
    [Fact]
    public void TextTypedAgainIsDrawnAgain()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        Add<Label>(0f, 70f, 200f, 50f).text = "beside it";
        label.text = "Dear Mei";
        Color[] completePixels = DrawPixels();
        // The label is typed with the text it already shows. Emptying it must change the picture,
        // and the finished text must bring back exactly the same pixels.
        VoskTween.DoText(label, "Dear Mei", 1f);
        Assert.NotEqual(completePixels, DrawPixels());
        while (label.text != "Dear Mei")
            Frame.Run(0.25);
        Assert.Equal(completePixels, DrawPixels());

        static Color[] DrawPixels() => PixelsOf(DrawFrame());
    }
}
