/*
 * Tests VoskTween: interpolation, loops, replacement, queues and curves. Tests start tweens on a
 * target, usually the shared canvas group, whose alpha begins at 1, then advance time with
 * Frame.Run and compare the target's values. Unlike a delayed start, a tween counts from its
 * creation, so no empty frame is needed first. Callbacks add to the list of events, which reveals
 * how often and in which order they ran.
 */
using Engine;
using Engine.UI;
using VoskEngine;

namespace GameTests.Tweens;

public sealed class VoskTweenTests : UITest
{
    readonly CanvasGroup group;
    readonly List<string> events = [];

    public VoskTweenTests() => group = Add<CanvasGroup>(0f, 0f, 10f, 10f);

    [Fact]
    public void TweenReachesExactEndValueOnce()
    {
        // Alpha goes from 1 to 0, so 0.5 is expected halfway through.
        CanvasGroupEntity fade = VoskTween.DoCanvasGroupAlpha(group, 0f, 0.5f)!;
        fade.CompleteCallBack = () => events.Add("done");
        Frame.Run(0.25);
        Assert.Equal(0.5f, group.alpha, 0.001f);
        // The curve turns elapsed time into the share of the way covered. A constant 0.1 gives 1 +
        // (0 - 1) * 0.1 = 0.9, whatever the time.
        fade.AnimationCurve = AnimationCurve.Constant(0.1f);
        Frame.Run(0.125);
        Assert.Equal(0.9f, group.alpha, 0.001f);
        Assert.Empty(events);
        Frame.Run(0.3);
        // At the end the exact target value is set, even though the curve would still give 0.9.
        // The callback has run once and is then dropped from the tween.
        Assert.Equal((0f, 1), (group.alpha, events.Count));
        Assert.Null(fade.CompleteCallBack);
        // Changes the value by hand to show that a finished tween no longer writes to its target.
        group.alpha = 1f;
        Frame.Run(0.3);
        Assert.Equal((1f, 1), (group.alpha, events.Count));
    }

    [Fact]
    public void AllTweenTypesAreHalfwayAfterHalfDuration()
    {
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        RawImage rawImage = Add<RawImage>(1f, 2f, 10f, 20f);
        Transform[] targets = [.. Enumerable.Range(0, 5).Select(i => new SceneObject($"{i}").transform)];
        var material = new Material(Shader.Find("UI/Default")!);
        // Start and end are chosen so that the middle is exact: (1 + 3) / 2 = 2, and likewise 4
        // and 6. The two-dimensional and material values below follow the same pattern.
        Vector3 from = new(1f, 2f, 3f),
            to = new(3f, 6f, 9f),
            middle = new(2f, 4f, 6f);
        Color color = new(0.2f, 0.4f, 0.6f, 0.8f),
            halfColor = (Color.white + color) * 0.5f;
        (group.alpha, image.fillAmount) = (0.4f, 0.2f);
        (targets[0].position, targets[1].localPosition, targets[2].localScale) = (from, from, from);
        (targets[3].eulerAngles, targets[4].localEulerAngles) = (from, from);
        material.SetFloat("_Value", 1f);
        material.SetVector("_Place", new(1f, 2f, 3f, 4f));
        material.SetColor("_Tint", Color.white);

        // Tweens of different types run together, even on the same target: the raw image has its
        // color, position and size changed at once.
        VoskTween.DoCanvasGroupAlpha(group, 0.8f, 0.5f);
        VoskTween.DoImageFillAmount(image, 0.6f, 0.5f);
        VoskTween.DoImageColor(image, color, 0.5f);
        VoskTween.DoRawImageColor(rawImage, color, 0.5f);
        VoskTween.DoMoveAnchoredPos(rawImage.rectTransform, new(3f, 6f), 0.5f);
        VoskTween.DoSizeDelta(rawImage.rectTransform, new(30f, 60f, 0f), 0.5f);
        VoskTween.DoMovePos(targets[0], to, 0.5f);
        VoskTween.DoMoveLocalPos(targets[1], to, 0.5f);
        VoskTween.DoLocalScale(targets[2], to, 0.5f);
        VoskTween.DoEuler(targets[3], to, 0.5f);
        VoskTween.DoLocalEuler(targets[4], to, 0.5f);
        VoskTween.DoMaterialFloat(material, "_Value", 3f, 0.5f);
        VoskTween.DoMaterialVector(material, "_Place", new(3f, 6f, 9f, 12f), 0.5f);
        VoskTween.DoMaterialColor(material, "_Tint", color, 0.5f);
        Frame.Run(0.25);

        Assert.Equal(
            (0.6f, 0.4f),
            (group.alpha, image.fillAmount),
            (a, b) => AreNear(a.Item1, b.Item1) && AreNear(a.Item2, b.Item2)
        );
        Assert.Equal([halfColor, halfColor, halfColor], [image.color, rawImage.color, material.GetColor("_Tint")]);
        Assert.Equal(
            (new Vector2(2f, 4f), new Vector2(20f, 40f)),
            (rawImage.rectTransform.anchoredPosition, rawImage.rectTransform.sizeDelta)
        );
        Vector3[] values =
        [
            targets[0].position,
            targets[1].localPosition,
            targets[2].localScale,
            targets[3].eulerAngles,
            targets[4].localEulerAngles,
        ];
        Assert.All(values, value => AssertNear(middle, value));
        Assert.Equal((2f, new Vector4(2f, 4f, 6f, 8f)), (material.GetFloat("_Value"), material.GetVector("_Place")));

        static bool AreNear(float a, float b) => MathF.Abs(a - b) < 1e-4f;
    }

    [Fact]
    public void PingPongLoopsReverseDirection()
    {
        // Three loops of 0.25 seconds run 1 to 0, 0 to 1 and 1 to 0, so the last value is 0. The
        // callback runs after each loop, not just after the last.
        CanvasGroupEntity fade = VoskTween.DoCanvasGroupAlpha(group, 0f, 0.25f)!;
        (fade.LoopCount, fade.IsPingPong, fade.CompleteCallBack) = (3, true, () => events.Add("done"));
        float[] alphas = [.. Enumerable.Range(0, 6).Select(_ => AlphaAfter(0.125))];
        // The end of a loop is also the start of the next loop, so its value is not visible in a separate frame.
        Assert.Equal([0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0f], alphas);
        Assert.Equal(3, events.Count);

        // An endless tween ends when its target is destroyed.
        CanvasGroupEntity endless = VoskTween.DoCanvasGroupAlpha(group, 1f, 0.1f)!;
        // A loop count of 0 means endless. The 20 frames cover 2.5 seconds, 25 times the duration,
        // and the tween must still be running after them.
        endless.LoopCount = 0;
        for (int i = 0; i < 20; i++)
            Frame.Run(0.125);
        Engine.Object.Destroy(group);
        endless.OnUpdate = () => events.Add("still there");
        for (int i = 0; i < 5; i++)
            Frame.Run(0.125);
        // One more update happens after Destroy was called, and the remaining four frames bring
        // none.
        Assert.Single(events, "still there");

        float AlphaAfter(double time)
        {
            Frame.Run(time);
            return group.alpha;
        }
    }

    [Fact]
    public void NewTweenReplacesSameTypeOnTarget()
    {
        // Tweens are told apart by type and target. The second movement replaces the first, whose
        // callback never runs, while the size tween on the same target is of another type and
        // continues.
        VoskTween.DoMoveAnchoredPos(group.rectTransform, new(100f, 0f), 0.1f)!.CompleteCallBack = () => events.Add("first");
        VoskTween.DoMoveAnchoredPos(group.rectTransform, new(0f, 50f), 0.1f)!.CompleteCallBack = () => events.Add("second");
        VoskTween.DoSizeDelta(group.rectTransform, new(30f, 40f, 0f), 0.1f);
        VoskTween.DoCanvasGroupAlpha(group, 0f, 0.1f);
        // Stopping by type and instance number leaves alpha at 1, since no frame has passed since
        // the tween started.
        VoskTween.StopIndexTween(TweenEnum.CanvasGroupAlpha, group.GetInstanceID());
        Frame.Run(0.2);
        Assert.Equal(["second"], events);
        Assert.Equal(
            (new Vector2(0f, 50f), new Vector2(30f, 40f)),
            (group.rectTransform.anchoredPosition, group.rectTransform.sizeDelta)
        );
        Assert.Equal(1f, group.alpha);
        Assert.Null(VoskTween.DoCanvasGroupAlpha(null, 0f, 0.1f));
        // Custom tweens have no target to identify them, so each gets the next number as its key.
        Assert.Equal(VoskTween.DoCustom(1f)!.Key + 1, VoskTween.DoCustom(1f)!.Key);
    }

    /// <summary>The next step may be the same type of tween on the same target, and callbacks may throw exceptions.</summary>
    [Fact]
    public void QueuedTweensRunSequentially()
    {
        // Records the name at the moment the step starts, so the events show when the queue moved
        // on.
        TweenEntity? AddStep(float alpha, string name)
        {
            events.Add(name);
            return VoskTween.DoCanvasGroupAlpha(group, alpha, 0.1f);
        }

        TweenEntity first = AddStep(0.5f, "a")!;
        // The exception must neither leave Frame.Run nor keep the queue from starting its next
        // step.
        first.CompleteCallBack = () => throw new InvalidOperationException("on purpose");
        first.OnUpdate = () => events.Add($"at {group.alpha}");
        first.AddQueue(() => AddStep(0.2f, "b"));
        first.AddQueue(() => AddStep(0.7f, "c"));
        Frame.Run(0.125);
        Assert.Equal(0.5f, group.alpha);
        Frame.Run(0.125);
        Assert.Equal(0.2f, group.alpha);
        Frame.Run(0.125);
        Assert.Equal(0.7f, group.alpha);
        // "b" comes before "at 0.5": in the frame that ends the first tween, the queued step
        // starts before OnUpdate is called, and alpha is still 0.5. The callback is not carried
        // over to the following steps, although the rest of the queue is.
        Assert.Equal(["a", "b", "at 0.5", "c"], events);

        TweenEntity killedTween = AddStep(0f, "d")!;
        killedTween.AddQueue(() => AddStep(0f, "e"));
        killedTween.Kill();
        Frame.Run(0.125);
        // Kill leaves alpha where it was but does not cancel the queue. Step "e" starts during
        // this frame, so it has not changed alpha yet.
        Assert.Equal((0.7f, "e"), (group.alpha, events[^1]));
    }

    [Fact]
    public void CurveNeedsSixNumbersPerKey()
    {
        // Twelve numbers make two keys. The first number of a key is its time and the second its
        // value, here 1 at time 0 and 5 at time 2. An array too short for one key throws.
        AnimationCurve curve = VoskTween.GetAnimationCurve([0f, 1f, 0f, 0f, 0.3f, 0.3f, 2f, 5f, 0f, 0f, 0.3f, 0.3f]);
        Assert.Equal((2, 1f, 5f), (curve.length, curve.Evaluate(0f), curve.Evaluate(2f)));
        Assert.Throws<ArgumentOutOfRangeException>(() => VoskTween.GetAnimationCurve([0f, 1f]));
    }
}
