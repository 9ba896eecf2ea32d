/*
 * Runs tweens of position, rotation, scale and paths frame by frame and checks the values,
 * callbacks and state they leave behind. A test creates tweens on its target, advances time with
 * Frame.Run or RunFrames, then compares the target and completedCount with values worked out by
 * hand. The number and length of the frames therefore decide the expected results. Linear easing
 * is used where a fraction of the duration must give the same fraction of the way.
 */
using Engine;
using Engine.Tweens;
using EngineTests;

namespace AnimationTests.Tweens;

public sealed class TweenTests : EngineTest
{
    readonly Transform target;
    /// <summary>
    /// xUnit creates a new instance for each test case, so the count starts at 0 and the target is
    /// a new object.
    /// </summary>
    int completedCount;

    public TweenTests() => target = new SceneObject("thing").transform;

    [Theory]
    [InlineData(0.05)]
    [InlineData(0.005)]
    [InlineData(10.0)]
    public void TweenReachesEndValueAndCompletesOnce(double frame)
    {
        Time.timeScale = 1f;
        target.TweenPosition(new(1f, 2f, 3f), 0.3f, Ease.OutBack, completed: () => completedCount++);
        target.TweenValue(() => target.localScale.x, x => target.localScale = new(x, 1f, 1f), 4f, 0.3f, Ease.InElastic);
        // With 10-second frames this runs a single frame that already passes the end, so the check
        // below applies only to the short frames. There, 0.2 of 0.3 seconds is two thirds of the
        // duration.
        RunFrames(0.2, frame);
        if (frame < 1)
            Assert.Equal((1f * Ease.OutBack.Evaluate(2f / 3f), 0), (target.position.x, completedCount), AreNear);
        RunFrames(0.3, frame);
        // Compared without tolerance: the last step must set the exact end value, not one that is
        // merely close.
        Assert.Equal((new(1f, 2f, 3f), 4f, 1), (target.position, target.localScale.x, completedCount));
        // Moves the target away after completion. A tween that was still running would write to it
        // again in the next frames.
        target.position = default;
        RunFrames(0.3, frame);
        Assert.Equal((default, 1), (target.position, completedCount));
    }

    [Fact]
    public void TweenStartsFromPositionInItsFirstFrame()
    {
        MainThread.Post(() => target.TweenPosition(new(10f, 0f, 0f), 1f, Ease.Linear));
        Frame.Run(0.1); // the tween starts in this frame, which shows the start position
        AssertNear(default, target.position);
        // The start position is read after this move, not when the tween is created. One tenth of
        // the way from (0, 6, 0) to (10, 0, 0) is x = 1 and y = 6 - 0.6 = 5.4.
        target.position = new(0f, 6f, 0f);
        Frame.Run(0.1);
        AssertNear(new(1f, 5.4f, 0f), target.position);
    }

    [Fact]
    public void TweensOfTargetPauseAndStopWithoutCallback()
    {
        Transform other = new SceneObject("other").transform;
        target.TweenPosition(new(1f, 0f, 0f), 1f, Ease.Linear, completed: () => completedCount++);
        target.TweenRotation(new(0f, 90f, 0f), 1f, Ease.Linear, completed: () => completedCount++);
        other.TweenPosition(new(1f, 0f, 0f), 1f, Ease.Linear);
        Frame.Run(0.25);
        target.PauseTweens();
        Frame.Run(0.25);
        AssertNear(new(0.25f, 0f, 0f), target.position);
        target.PlayTweens();
        Frame.Run(0.25);
        // Two of the three frames count for the target: 0.25 + 0.25 = 0.5, and half of 90 degrees
        // is 45. The other transform was not paused and has used all three.
        AssertNear(new(0.5f, 0f, 0f), target.position);
        AssertNear(new(0f, 45f, 0f), target.eulerAngles);
        AssertNear(new(0.75f, 0f, 0f), other.position);
        target.KillTweens();
        // Eight more frames would finish both tweens if they were still alive, and would call
        // their callbacks.
        RunFrames(2.0, 0.25);
        AssertNear(new(0.5f, 0f, 0f), target.position);
        Assert.Equal(0, completedCount);
    }

    [Fact]
    public void CallbacksMayKillRestartAndDestroyTweens()
    {
        // These tweens are killed by the callback of another one in the same frame, before or after their own update.
        Tween firstKilled = target.TweenPosition(Vector3.one, 5f, completed: () => completedCount += 100);
        // Ends in the same frame as the tween created after it, as both last 0.1 seconds. A
        // callback that ran despite the kill would add 100 to the count.
        target.TweenValue(() => 0f, _ => { }, 1f, 0.1f, completed: () => target.KillTweens());
        Tween lastKilled = target.TweenPosition(Vector3.one, 0.1f, completed: () => completedCount += 100);
        RunFrames(0.2, 0.01);
        Assert.Equal((false, false, 0), (firstKilled.isAlive, lastKilled.isAlive, completedCount));

        // This tween restarts itself twice.
        target.position = default;
        // Declared separately because the callback refers to the variable. It is assigned by the
        // time a later frame runs the callback.
        Tween? repeating = null;
        repeating = target.TweenPosition(new(1f, 0f, 0f), 0.1f, Ease.Linear, completed: () => RestartIf(++completedCount < 3));
        RunFrames(0.25, 0.01);
        // The runs end at 0.1 and 0.2 seconds, so at 0.25 the third is halfway. An x of 0.5 also
        // shows that Restart goes back to the first start value, 0, instead of starting from the
        // current position, 1.
        Assert.Equal((0.5f, 2), (target.position.x, completedCount), AreNear);
        RunFrames(0.1, 0.01);
        Assert.Equal((1f, 3, false), (target.position.x, completedCount, repeating.isAlive));

        // Each callback destroys its own target. The last one throws, which is logged and does not stop other tweens.
        Transform[] others = Enumerable.Range(0, 100).Select(i => new SceneObject($"{i}").transform).ToArray();
        foreach (var other in others)
            other.TweenPosition(Vector3.one, 0f, completed: () => Engine.Object.DestroyImmediate(other.sceneObject));
        target.TweenPosition(Vector3.one, 0f, completed: () => throw new InvalidOperationException("a fault"));
        Frame.Run(0.01);
        Frame.Run(0.01);
        // Taking the problem also removes the expected error from those that would fail the test.
        Assert.Contains("a fault", TakeProblem());
        Assert.DoesNotContain(others, other => other.Exists());

        void RestartIf(bool condition)
        {
            if (condition)
                repeating!.Restart();
        }
    }

    [Theory]
    [InlineData("kill", 0)]
    [InlineData("destroy", 0)]
    [InlineData("restart", 1)]
    [InlineData("pause", 0)]
    public void ActionAtLastPointPreventsCompletion(string action, int expectedCompletions)
    {
        int reachedCount = 0;
        Tween? tween = null;
        tween = target.TweenPath([Vector3.one, Vector3.zero], 0.1f, completed: () => completedCount++, reached: OnReached);
        // The path ends between two frames, at 0.1 seconds with frames at 0.08 and 0.12. The
        // remaining time would reveal a late completion.
        RunFrames(1.0, 0.04);
        Assert.Equal((expectedCompletions, action == "restart" ? 4 : 2), (completedCount, reachedCount));

        void OnReached(int point)
        {
            // Acts only on the second call, which is the last point of the first run. After a
            // restart, calls 3 and 4 pass through here, so that run can complete.
            if (++reachedCount != 2)
                return;
            if (action == "kill")
                tween!.Kill();
            else if (action == "destroy")
                Engine.Object.Destroy(target.sceneObject);
            else if (action == "restart")
                tween!.Restart();
            else
                tween!.Pause();
        }
    }

    /// <summary>A chain of tweens must take the sum of their durations, even if the tweens end between two frames.</summary>
    [Theory]
    [InlineData(20)]
    [InlineData(200)]
    public void ChainedTweensTakeSumOfDurations(int framesPerSecond)
    {
        StartNext();
        // In one second 13.5 tweens fit, so 13 complete, and the direct first call makes the count
        // 14. If each tween began only at a frame boundary, it would take two frames of 0.05
        // seconds, and the count would be 11.
        RunFrames(1.0, 1.0 / framesPerSecond);
        Assert.Equal(14, completedCount);

        void StartNext()
        {
            target.position = default;
            target.TweenPosition(new(1f, 0f, 0f), 1f / 13.5f, Ease.Linear, completed: StartNext);
            completedCount++;
        }
    }

    [Fact]
    public void OnlyUnscaledTweenRunsAtZeroTimeScale()
    {
        Time.timeScale = 0f;
        target.TweenLocalPosition(new(1f, 0f, 0f), 1f, Ease.Linear);
        target.TweenLocalRotation(new(0f, 90f, 0f), 1f, Ease.Linear, unscaled: true);
        Frame.Run(0.5);
        // Restored before the assertions, because a failed one would skip this line and leave the
        // static scale at 0.
        Time.timeScale = 1f;
        AssertNear(default, target.localPosition);
        AssertNear(new(0f, 45f, 0f), target.localEulerAngles);
    }

    [Theory]
    [InlineData(350f, 20f, 5f)] // crosses 0
    [InlineData(10f, -60f, 335f)]
    [InlineData(0f, 540f, 90f)] // only the remainder of a full turn counts
    public void RotationTweenTakesShorterDirection(float from, float to, float expectedMiddle)
    {
        target.eulerAngles = new(30f, from, 0f);
        target.TweenRotation(new(30f, to, 0f), 1f, Ease.Linear);
        RunFrames(0.5, 0.25);
        // Compares the angle between the rotations, since different Euler angles can describe the
        // same rotation. The tilt of 30 degrees must be kept on the way.
        Assert.InRange(Quaternion.Angle(Quaternion.Euler(30f, expectedMiddle, 0f), target.rotation), 0f, 0.1f);
    }

    [Fact]
    public void LookAtTweenRotatesAroundOneAxis()
    {
        // The height of the point is ignored with the Y constraint. What remains is the direction
        // along x, a turn of 90 degrees.
        target.TweenLookAt(new(10f, 10f, 0f), 1f, AxisConstraint.Y, Vector3.up, Ease.Linear);
        RunFrames(0.5, 0.25);
        AssertNear(new(0f, 45f, 0f), target.eulerAngles);
        RunFrames(0.5, 0.25);
        AssertNear(new(0f, 90f, 0f), target.eulerAngles);
        // A point at the target's own position gives no direction, so the rotation must stay as it
        // is.
        target.TweenLookAt(target.position, 0f, AxisConstraint.None, Vector3.up);
        RunFrames(0.5, 0.25);
        AssertNear(new(0f, 90f, 0f), target.eulerAngles);
    }

    [Theory]
    [InlineData(PathKind.Linear)]
    [InlineData(PathKind.CatmullRom)]
    public void PathTweenMovesAtConstantSpeed(PathKind kind)
    {
        var reached = new List<int>();
        // The repeated point makes a segment of length 0, which must neither stall the motion nor
        // lose its reached call.
        Vector3[] points = [new(4f, 0f, 0f), new(4f, 0f, 0f), new(4f, 0f, 1f), new(8f, 0f, 1f)];
        // OutBack passes the end and returns, yet each point may be reported only once and in
        // order.
        target.TweenPath(points, 1f, kind, Ease.OutBack, reached: reached.Add);
        RunFrames(1.1, 0.01);
        Assert.Equal([0, 1, 2, 3], reached);
        AssertNear(points[^1], target.position);

        target.position = default;
        target.TweenPath(points, 1f, kind, Ease.Linear);
        Vector3 lastPosition = default;
        // ToArray runs the 100 frames once. Without it, Max and Average would each run them again.
        var steps = Enumerable.Range(0, 100).Select(_ => RunAndMeasureStep()).ToArray();
        // With equal time per segment, the linear path of length 4 + 0 + 1 + 4 = 9 would have
        // steps of 0.16 against an average of 0.09, a ratio of 1.78. If nothing moved, the ratio
        // would be NaN and fail too.
        Assert.InRange(steps.Max() / steps.Average(), 0.99f, 1.2f);

        // A path may have one point. Without points, the object does not move.
        target.TweenPath([Vector3.one], 0.1f, kind);
        RunFrames(0.2, 0.05);
        AssertNear(Vector3.one, target.position);
        // The ease may move the object backward, although its first point is its current position.
        Tween anticipating = target.TweenPath([Vector3.one, default], 1f, kind, Ease.InBack);
        RunFrames(0.2, 0.1);
        Assert.InRange(target.position.x, 0.9f, 1.1f);
        // Otherwise this tween would go on moving the target during the check of the empty path.
        anticipating.Kill();
        target.position = Vector3.one;
        target.TweenPath([], 0.1f, kind, completed: () => completedCount++);
        RunFrames(0.2, 0.05);
        Assert.Equal((Vector3.one, 1), (target.position, completedCount));

        float RunAndMeasureStep()
        {
            Frame.Run(0.01);
            float distance = (target.position - lastPosition).magnitude;
            lastPosition = target.position;
            return distance;
        }
    }

    [Fact]
    public void AllEasesStartAtZeroAndEndAtOne()
    {
        // The mirror check relies on the enum order: ease + 1 must be the out variant of an in
        // variant. For a cubic curve, 0.7 gives 0.343, which is 1 - 0.657, the out value at 0.3.
        foreach (Ease ease in Enum.GetValues<Ease>())
        {
            Assert.Equal((0f, 1f), (ease.Evaluate(0f), ease.Evaluate(1f)));
            // Values just inside the ends must be close to the exact ones, which catches a curve
            // that jumps at 0 or 1.
            Assert.Equal((0f, 1f), (ease.Evaluate(1e-6f), ease.Evaluate(1f - 1e-6f)), (a, b) => AreNear(a, b, 0.01f));
            // The out variant mirrors the in variant.
            if (
                ease.ToString().StartsWith("In", StringComparison.Ordinal)
                && !ease.ToString().StartsWith("InOut", StringComparison.Ordinal)
            )
                Assert.Equal(1f - (ease + 1).Evaluate(0.3f), ease.Evaluate(0.7f), 1e-5f);
        }
        Assert.Equal(0.875f, Ease.OutCubic.Evaluate(0.5f), 1e-6f);
        // Unset is a usable ease: 0.75 is 1 - 0.5², as on a quadratic out curve.
        Assert.Equal(0.75f, Ease.Unset.Evaluate(0.5f), 1e-6f);
        // Pins the numeric values, so inserting or reordering members fails here.
        Assert.Equal((17, 26, 29, 35), ((int)Ease.InExpo, (int)Ease.InBack, (int)Ease.InBounce, (int)Ease.InOutFlash));
    }

    [Fact]
    public void FailedTweenStopsAloneAndIsLoggedOnce()
    {
        Tween failing = target.TweenValue(() => throw new InvalidOperationException("no value"), _ => { }, 1f, 0.1f);
        target.TweenPosition(Vector3.one, 0.1f);
        // The getter would throw in several of these six frames if the failed tween were tried
        // again, and more than one problem would be logged.
        RunFrames(0.3, 0.05);
        Assert.Equal((Vector3.one, false), (target.position, failing.isAlive));
        Assert.Single(TakeProblems());
    }

    [Fact]
    public void ThousandsOfTweensAllocateNoMemory()
    {
        for (int i = 0; i < 3000; i++)
            new SceneObject().transform.TweenPosition(Vector3.one, 100f);
        // Two frames run before the measurement, so that the cost of starting the tweens is not
        // counted. At 100 seconds each, none ends during the test.
        Frame.Run(0.01);
        Frame.Run(0.01);
        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 10; i++)
            Frame.Run(0.01);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocatedBefore, 0, 1000);
    }

    static void RunFrames(double seconds, double frame)
    {
        // The margin absorbs rounding: ten additions of 0.1 give slightly less than 1, which would
        // otherwise cause an eleventh frame.
        for (double time = 0; time < seconds - 1e-6; time += frame)
            Frame.Run(frame);
    }

    /// <summary>
    /// Counts must match exactly; only the float has a tolerance.
    /// </summary>
    static bool AreNear((float, int) a, (float, int) b) => a.Item2 == b.Item2 && MathF.Abs(a.Item1 - b.Item1) < 1e-4f;

    static bool AreNear((float, float) a, (float, float) b, float tolerance) =>
        MathF.Abs(a.Item1 - b.Item1) < tolerance && MathF.Abs(a.Item2 - b.Item2) < tolerance;
}
