using Engine;
using Engine.UI;
using VoskEngine;

namespace GameTests.Tweens;

public sealed class TypedLabelTests : UITest
{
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
    public void ATextIsTypedLetterByLetter(string text, params string[] shown)
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        label.text = "before";
        TextEntity typing = VoskTween.DoText(label, text, 1f)!;
        Assert.Equal(("", shown.Length - 1), (label.text, typing.Count));
        var seen = new List<string>();
        for (int i = 0; i < shown.Length; i++)
        {
            typing.InitTime(1f);
            typing.StartTime = Time.time - (i + 0.5f) / typing.Count;
            typing.EndTime = typing.StartTime + 1f;
            VoskTween.UpdateText(typing);
            seen.Add(label.text);
        }
        Assert.Equal(shown, seen);
    }

    /// <summary>Players can enter any text. A search through the whole remainder for each tag would take minutes here.</summary>
    [Fact]
    public void ThousandsOfTagsAreNoHindrance()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        const int Many = 50_000;
        string begin = string.Concat(Enumerable.Repeat("<b>", Many)),
            end = string.Concat(Enumerable.Repeat("</b>", Many));
        string brackets = string.Concat(Enumerable.Repeat("<color=[%", Many));
        TextEntity typing = VoskTween.DoText(label, begin + "ab" + end + brackets, 1f)!;
        Assert.Equal(2 + brackets.Length, typing.Count);
        typing.WriteTo(1);
        Assert.Equal(begin + "a" + end, typing.TxtBuilder.ToString());
    }

    [Fact]
    public void ALabelEndsWithItsWholeText()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        label.supportRichText = false;
        int ended = 0;
        VoskTween.DoText(label, "<b>a</b>", 0.5f)!.CompleteCallBack = () => ended++;
        Frame.Run(0.25);
        Assert.Equal(("<b>a", 0), (label.text, ended));
        Frame.Run(0.5);
        Assert.Equal(("<b>a</b>", 1), (label.text, ended));

        VoskTween.DoText(label, "gone", 0.5f);
        Engine.Object.DestroyImmediate(label.sceneObject);
        Frame.Run(0.25);
        Assert.Null(VoskTween.DoText(label, "gone", 0.5f));
    }

    /// <summary>The text must also appear if it shares a batch with another label.</summary>
    [Fact]
    public void ATextThatIsTypedAnewIsSeenAgain()
    {
        Label label = Add<Label>(0f, 0f, 200f, 50f);
        Add<Label>(0f, 70f, 200f, 50f).text = "beside it";
        label.text = "Dear Mei";
        Color[] whole = Picture();
        VoskTween.DoText(label, "Dear Mei", 1f);
        Assert.NotEqual(whole, Picture());
        while (label.text != "Dear Mei")
            Frame.Run(0.25);
        Assert.Equal(whole, Picture());

        static Color[] Picture() => PixelsOf(DrawFrame());
    }
}
