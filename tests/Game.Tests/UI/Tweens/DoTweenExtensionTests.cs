/*
 * Tests the tween extension methods on images, transforms, scroll views and texts. A test starts
 * its tweens, calls Frame.Run(0.0) so that they begin at the current time, and then advances time
 * by fixed amounts and compares values. Callbacks write into the shared list of events, which
 * shows both whether and in which order they ran.
 */
using Ambrix.XMultilanguage;
using Engine;
using Engine.Tweens;
using Engine.UI;
using VoskPallad;

namespace GameTests.Tweens;

public sealed class DoTweenExtensionTests : UITest
{
    const int LinearEase = (int)Ease.Linear;

    readonly List<string> events = [];

    [Fact]
    public void ElementsMoveFadeAndFill()
    {
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        image.fillAmount = 0f;
        image.DoFadeTween(0f, 0.25f, LinearEase, () => events.Add("faded"));
        // Fade, movement and fill run side by side on one element for the same 0.25 seconds, so
        // after 0.125 seconds each is halfway.
        image.rectTransform.DoAnchorMoveTween(40f, 20f, 0.25f, LinearEase);
        image.DoImageFillAmount(1f, 0.25f, LinearEase, time_scale: true, null);
        Frame.Run(0.0);
        Frame.Run(0.125);
        Assert.Equal((0.5f, 0.5f), (image.color.a, image.fillAmount));
        Assert.Equal(new Vector2(20f, 10f), image.rectTransform.anchoredPosition);
        // This ends the movement alone: the position stays at (20, 10), while fade and fill belong
        // to the image and still reach their ends.
        image.rectTransform.DoRectKill();
        Frame.Run(0.125);
        Assert.Equal((0f, 1f), (image.color.a, image.fillAmount));
        Assert.Equal(new Vector2(20f, 10f), image.rectTransform.anchoredPosition);
        Assert.Equal(["faded"], events);
    }

    [Fact]
    public void PathTweenReportsItsPoints()
    {
        Transform target = new SceneObject("moved").transform;
        target.DoLinearTween(
            [new(1f, 0f, 0f), new(2f, 0f, 0f), new(4f, 0f, 0f)],
            0.4f,
            LinearEase,
            () => events.Add("there"),
            i => events.Add($"{i}")
        );
        Frame.Run(0.0);
        Frame.Run(0.25);
        // After 0.25 of 0.4 seconds the points with index 0 and 1 are reported, but not the last
        // one. The next run passes the end, and the last point is reported before completion.
        Assert.Equal(["0", "1"], events);
        Frame.Run(0.25);
        Assert.Equal(["0", "1", "2", "there"], events);
        Assert.Equal(new Vector3(4f, 0f, 0f), target.position);
    }

    [Fact]
    public void ScrollViewMovesToPosition()
    {
        ScrollView view = Add<ScrollView>(0f, 0f, 100f, 100f);
        view.content = Add<Image>(0f, 0f, 100f, 300f, view).rectTransform;
        view.DoScrollRectVerticalNormalizedPos(1f, 0.1f, false, LinearEase, () => events.Add("there"));
        Frame.Run(0.0);
        // The frame lasts longer than the tween, which must stop at the requested position and not
        // run beyond it.
        Frame.Run(0.2);
        Assert.Equal(1f, view.verticalNormalizedPosition, 0.001f);
        Assert.Equal(["there"], events);
    }

    /// <summary>While a text appears gradually, open tags are closed at every step, and tags take no time.</summary>
    [Fact]
    public void GradualTextClosesTagsAtEveryStep()
    {
        MultiLanguageText label = Add<MultiLanguageText>(0f, 0f, 100f, 100f);
        label.text = "before";
        // The text has 8 steps: a, b, the emoji, [%3] as one step, and the four characters of
        // "<i>d", because a tag that is not closed is typed as plain text. After n eighths of a
        // second, n/7 of 8 steps are done, rounded down: 5/7 gives 5.7, so 5. The seventh frame
        // goes from 6 to 8 and shows ">d" at once.
        label.DoGraduallyText("a<b>b<color=red>😀[%3]</color></b><i>d", 7f / 8f, LinearEase, () => events.Add("typed"));
        Assert.Equal("", label.text);
        Frame.Run(0.0);
        string[] texts = [.. Enumerable.Range(0, 7).Select(_ => TextAfter(0.125))];
        Assert.Equal(
            [
                "a",
                "a<b>b</b>",
                "a<b>b<color=red>😀</color></b>",
                "a<b>b<color=red>😀[%3]</color></b>",
                "a<b>b<color=red>😀[%3]</color></b><",
                "a<b>b<color=red>😀[%3]</color></b><i",
                "a<b>b<color=red>😀[%3]</color></b><i>d",
            ],
            texts
        );
        Assert.Equal(["typed"], events);

        // The next text replaces an incomplete text, which does not return.
        label.DoGraduallyText("a long text", 10f, LinearEase, null);
        TextAfter(0.0);
        label.DoGraduallyText("next", 0.1f, LinearEase, null);
        TextAfter(0.0);
        TextAfter(1.0);
        // A further second passes to show that the replaced tween, which would have run for 10
        // seconds, no longer writes to the label.
        Assert.Equal("next", TextAfter(1.0));

        string TextAfter(double time)
        {
            Frame.Run(time);
            return label.text;
        }
    }
}
