using Engine;
using Engine.Tweens;
using EngineTests;

namespace AnimationTests.Tweens;

public sealed class TweenTests : EngineTest
{
    readonly Transform thing;
    int calls;

    public TweenTests() => thing = new SceneObject("thing").transform;

    [Theory]
    [InlineData(0.05)]
    [InlineData(0.005)]
    [InlineData(10.0)]
    public void LandsOnTheEndAndTellsOnce(double frame)
    {
        Time.timeScale = 1f;
        thing.TweenPosition(new(1f, 2f, 3f), 0.3f, Ease.OutBack, completed: () => calls++);
        thing.TweenValue(() => thing.localScale.x, x => thing.localScale = new(x, 1f, 1f), 4f, 0.3f, Ease.InElastic);
        Frames(0.2, frame);
        if (frame < 1)
            Assert.Equal((1f * Ease.OutBack.Evaluate(2f / 3f), 0), (thing.position.x, calls), Near);
        Frames(0.3, frame);
        Assert.Equal((new(1f, 2f, 3f), 4f, 1), (thing.position, thing.localScale.x, calls));
        thing.position = default;
        Frames(0.3, frame);
        Assert.Equal((default, 1), (thing.position, calls));
    }

    [Fact]
    public void BeginsWhereItsTargetIsSeenWhenItSetsOff()
    {
        MainThread.Post(() => thing.TweenPosition(new(10f, 0f, 0f), 1f, Ease.Linear));
        Frame.Run(0.1); // the tween starts in this frame, which shows the start position
        AssertNear(default, thing.position);
        thing.position = new(0f, 6f, 0f);
        Frame.Run(0.1);
        AssertNear(new(1f, 5.4f, 0f), thing.position);
    }

    [Fact]
    public void PausesAndEndsByTargetWithoutACall()
    {
        Transform other = new SceneObject("other").transform;
        thing.TweenPosition(new(1f, 0f, 0f), 1f, Ease.Linear, completed: () => calls++);
        thing.TweenRotation(new(0f, 90f, 0f), 1f, Ease.Linear, completed: () => calls++);
        other.TweenPosition(new(1f, 0f, 0f), 1f, Ease.Linear);
        Frame.Run(0.25);
        thing.PauseTweens();
        Frame.Run(0.25);
        AssertNear(new(0.25f, 0f, 0f), thing.position);
        thing.PlayTweens();
        Frame.Run(0.25);
        AssertNear(new(0.5f, 0f, 0f), thing.position);
        AssertNear(new(0f, 45f, 0f), thing.eulerAngles);
        AssertNear(new(0.75f, 0f, 0f), other.position);
        thing.KillTweens();
        Frames(2.0, 0.25);
        AssertNear(new(0.5f, 0f, 0f), thing.position);
        Assert.Equal(0, calls);
    }

    [Fact]
    public void CallbacksMayDoAnythingWithTweens()
    {
        // These tweens are killed by the callback of another one in the same frame, before or after their own update.
        Tween before = thing.TweenPosition(Vector3.one, 5f, completed: () => calls += 100);
        thing.TweenValue(() => 0f, _ => { }, 1f, 0.1f, completed: () => thing.KillTweens());
        Tween after = thing.TweenPosition(Vector3.one, 0.1f, completed: () => calls += 100);
        Frames(0.2, 0.01);
        Assert.Equal((false, false, 0), (before.isAlive, after.isAlive, calls));

        // This tween restarts itself twice.
        thing.position = default;
        Tween? again = null;
        again = thing.TweenPosition(new(1f, 0f, 0f), 0.1f, Ease.Linear, completed: () => Restart(++calls < 3));
        Frames(0.25, 0.01);
        Assert.Equal((0.5f, 2), (thing.position.x, calls), Near);
        Frames(0.1, 0.01);
        Assert.Equal((1f, 3, false), (thing.position.x, calls, again.isAlive));

        // Each callback destroys its own target. The last one throws, which is logged and does not stop other tweens.
        Transform[] others = Enumerable.Range(0, 100).Select(i => new SceneObject($"{i}").transform).ToArray();
        foreach (var other in others)
            other.TweenPosition(Vector3.one, 0f, completed: () => Engine.Object.DestroyImmediate(other.sceneObject));
        thing.TweenPosition(Vector3.one, 0f, completed: () => throw new InvalidOperationException("a fault"));
        Frame.Run(0.01);
        Frame.Run(0.01);
        Assert.Contains("a fault", TakeProblem());
        Assert.DoesNotContain(others, other => other.Exists());

        void Restart(bool wanted)
        {
            if (wanted)
                again!.Restart();
        }
    }

    [Theory]
    [InlineData("kill", 0)]
    [InlineData("destroy", 0)]
    [InlineData("restart", 1)]
    [InlineData("pause", 0)]
    public void WhatIsDoneWithItAtTheLastPointCounts(string act, int completed)
    {
        int told = 0;
        Tween? tween = null;
        tween = thing.TweenPath([Vector3.one, Vector3.zero], 0.1f, completed: () => calls++, reached: Act);
        Frames(1.0, 0.04);
        Assert.Equal((completed, act == "restart" ? 4 : 2), (calls, told));

        void Act(int point)
        {
            if (++told != 2)
                return;
            if (act == "kill")
                tween!.Kill();
            else if (act == "destroy")
                Engine.Object.Destroy(thing.sceneObject);
            else if (act == "restart")
                tween!.Restart();
            else
                tween!.Pause();
        }
    }

    /// <summary>Tweens that end between two frames do not make the chain longer.</summary>
    [Theory]
    [InlineData(20)]
    [InlineData(200)]
    public void AChainTakesAsLongAsItsLinks(int framesPerSecond)
    {
        Link();
        Frames(1.0, 1.0 / framesPerSecond);
        Assert.Equal(14, calls);

        void Link()
        {
            thing.position = default;
            thing.TweenPosition(new(1f, 0f, 0f), 1f / 13.5f, Ease.Linear, completed: Link);
            calls++;
        }
    }

    [Fact]
    public void StandsStillWithTheGameUnlessItGoesByTheClock()
    {
        Time.timeScale = 0f;
        thing.TweenLocalPosition(new(1f, 0f, 0f), 1f, Ease.Linear);
        thing.TweenLocalRotation(new(0f, 90f, 0f), 1f, Ease.Linear, unscaled: true);
        Frame.Run(0.5);
        Time.timeScale = 1f;
        AssertNear(default, thing.localPosition);
        AssertNear(new(0f, 45f, 0f), thing.localEulerAngles);
    }

    [Theory]
    [InlineData(350f, 20f, 5f)] // crosses 0
    [InlineData(10f, -60f, 335f)]
    [InlineData(0f, 540f, 90f)] // only the remainder of a full turn counts
    public void TurnsTheShortWay(float from, float to, float middle)
    {
        thing.eulerAngles = new(30f, from, 0f);
        thing.TweenRotation(new(30f, to, 0f), 1f, Ease.Linear);
        Frames(0.5, 0.25);
        Assert.InRange(Quaternion.Angle(Quaternion.Euler(30f, middle, 0f), thing.rotation), 0f, 0.1f);
    }

    [Fact]
    public void TurnsToAPointAboutOneAxis()
    {
        thing.TweenLookAt(new(10f, 10f, 0f), 1f, AxisConstraint.Y, Vector3.up, Ease.Linear);
        Frames(0.5, 0.25);
        AssertNear(new(0f, 45f, 0f), thing.eulerAngles);
        Frames(0.5, 0.25);
        AssertNear(new(0f, 90f, 0f), thing.eulerAngles);
        thing.TweenLookAt(thing.position, 0f, AxisConstraint.None, Vector3.up);
        Frames(0.5, 0.25);
        AssertNear(new(0f, 90f, 0f), thing.eulerAngles);
    }

    [Theory]
    [InlineData(PathKind.Linear)]
    [InlineData(PathKind.CatmullRom)]
    public void FollowsAPathAtAnEvenSpeed(PathKind kind)
    {
        var reached = new List<int>();
        Vector3[] points = [new(4f, 0f, 0f), new(4f, 0f, 0f), new(4f, 0f, 1f), new(8f, 0f, 1f)];
        thing.TweenPath(points, 1f, kind, Ease.OutBack, reached: reached.Add);
        Frames(1.1, 0.01);
        Assert.Equal([0, 1, 2, 3], reached);
        AssertNear(points[^1], thing.position);

        thing.position = default;
        thing.TweenPath(points, 1f, kind, Ease.Linear);
        Vector3 last = default;
        var steps = Enumerable.Range(0, 100).Select(_ => Step()).ToArray();
        Assert.InRange(steps.Max() / steps.Average(), 0.99f, 1.2f);

        // A path may have one point. Without points, the object does not move.
        thing.TweenPath([Vector3.one], 0.1f, kind);
        Frames(0.2, 0.05);
        AssertNear(Vector3.one, thing.position);
        // The ease may move the object backward, although its first point is its current position.
        Tween run = thing.TweenPath([Vector3.one, default], 1f, kind, Ease.InBack);
        Frames(0.2, 0.1);
        Assert.InRange(thing.position.x, 0.9f, 1.1f);
        run.Kill();
        thing.position = Vector3.one;
        thing.TweenPath([], 0.1f, kind, completed: () => calls++);
        Frames(0.2, 0.05);
        Assert.Equal((Vector3.one, 1), (thing.position, calls));

        float Step()
        {
            Frame.Run(0.01);
            float way = (thing.position - last).magnitude;
            last = thing.position;
            return way;
        }
    }

    [Fact]
    public void EveryEaseLeadsFromStartToEnd()
    {
        foreach (Ease ease in Enum.GetValues<Ease>())
        {
            Assert.Equal((0f, 1f), (ease.Evaluate(0f), ease.Evaluate(1f)));
            Assert.Equal((0f, 1f), (ease.Evaluate(1e-6f), ease.Evaluate(1f - 1e-6f)), (a, b) => Near(a, b, 0.01f));
            // The out variant mirrors the in variant.
            if (
                ease.ToString().StartsWith("In", StringComparison.Ordinal)
                && !ease.ToString().StartsWith("InOut", StringComparison.Ordinal)
            )
                Assert.Equal(1f - (ease + 1).Evaluate(0.3f), ease.Evaluate(0.7f), 1e-5f);
        }
        Assert.Equal(0.875f, Ease.OutCubic.Evaluate(0.5f), 1e-6f);
        Assert.Equal(0.75f, Ease.Unset.Evaluate(0.5f), 1e-6f);
        Assert.Equal((17, 26, 29, 35), ((int)Ease.InExpo, (int)Ease.InBack, (int)Ease.InBounce, (int)Ease.InOutFlash));
    }

    [Fact]
    public void OneThatFailsEndsAloneAndIsToldOfOnce()
    {
        Tween failing = thing.TweenValue(() => throw new InvalidOperationException("no value"), _ => { }, 1f, 0.1f);
        thing.TweenPosition(Vector3.one, 0.1f);
        Frames(0.3, 0.05);
        Assert.Equal((Vector3.one, false), (thing.position, failing.isAlive));
        Assert.Single(TakeProblems());
    }

    [Fact]
    public void ThousandsRunWithoutGarbage()
    {
        for (int i = 0; i < 3000; i++)
            new SceneObject().transform.TweenPosition(Vector3.one, 100f);
        Frame.Run(0.01);
        Frame.Run(0.01);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 10; i++)
            Frame.Run(0.01);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1000);
    }

    static void Frames(double seconds, double frame)
    {
        for (double time = 0; time < seconds - 1e-6; time += frame)
            Frame.Run(frame);
    }

    static bool Near((float, int) a, (float, int) b) => a.Item2 == b.Item2 && MathF.Abs(a.Item1 - b.Item1) < 1e-4f;

    static bool Near((float, float) a, (float, float) b, float most) =>
        MathF.Abs(a.Item1 - b.Item1) < most && MathF.Abs(a.Item2 - b.Item2) < most;
}
