/*
 * Checks two components that draw on a LineRenderer between points or transforms: LineEffectComp,
 * with its fades, duration and path, and LineEffectHelper, with its moving ends, curve data and
 * material. The tests add a component to the renderer made in the constructor, run frames by hand
 * and mostly compare the renderer's positions. Fades show there: fading in moves the end away from
 * the start, fading out draws the start towards the end, and a finished line has no points.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Effects;

/// <summary>Tests lines between two points, such as beams and chains.</summary>
public sealed class LineEffectTests : EngineTest
{
    static readonly Vector3 endPosition = new(4f, 0f, 0f);

    readonly LineRenderer line;

    public LineEffectTests() => line = new SceneObject("Line").AddComponent<LineRenderer>();

    Vector3[] Points => [.. Enumerable.Range(0, line.positionCount).Select(line.GetPosition)];

    LineEffectComp AddLine(WaypointPath? path = null)
    {
        LineEffectComp effect = line.sceneObject.AddComponent<LineEffectComp>();
        effect.pathContainer = path;
        (effect.fadeInTime, effect.fadeOutTime) = (0.2f, 0.5f);
        effect.SetParam(ConnectType.V2V, startPosition: default, endPosition: endPosition);
        effect.ResetPath();
        return effect;
    }

    static void RunFrames(double seconds)
    {
        for (int i = 0; i < 4; i++)
            Frame.Run(seconds / 4);
    }

    [Fact]
    public void LineFadesInAndOutAndInvokesCallback()
    {
        LineEffectComp effect = AddLine();
        RunFrames(0.1);
        // After 0.1 s of the 0.2 s fade-in, the end is halfway, at (2, 0, 0).
        AssertNear(endPosition * 0.5f, Points[1]);
        RunFrames(0.2);
        AssertNear(endPosition, Points[1]);
        // With fixed ends, a line that has faded in is not written again, so a position set from
        // outside has to persist.
        line.SetPosition(1, Vector3.up);
        RunFrames(0.1);
        AssertNear(Vector3.up, Points[1]);

        int callbackCount = 0;
        effect.FadeOut(() => callbackCount++);
        RunFrames(0.25);
        AssertNear(endPosition * 0.5f, Points[0]);
        AssertNear(endPosition, Points[1]);
        Assert.Equal(0, callbackCount);
        // A fade-out is already running, so this call neither restarts it nor adds its callback:
        // 0.25 s plus 0.3 s exceeds 0.5 s, and the count is 1 instead of 11.
        effect.FadeOut(() => callbackCount += 10);
        RunFrames(0.3);
        Assert.Equal(1, callbackCount);
        Assert.Empty(Points);
        Assert.False(effect.IsPlaying());
        // Nothing is left to fade, so the callback is invoked within the call: 1 + 100 = 101.
        effect.FadeOut(() => callbackCount += 100);
        Assert.Equal(101, callbackCount);
    }

    [Fact]
    public void DeactivationCompletesLineFadeOut()
    {
        LineEffectComp effect = AddLine();
        RunFrames(0.3);
        int callbackCount = 0;
        effect.FadeOut(() => callbackCount++);
        // Switching the object off must finish the fade-out at once. The callback must not run
        // again when the line is switched on and plays anew.
        line.sceneObject.SetActive(false);
        Assert.Equal((1, false), (callbackCount, effect.IsPlaying()));
        line.sceneObject.SetActive(true);
        RunFrames(0.3);
        Assert.Equal((1, true), (callbackCount, effect.IsPlaying()));
    }

    [Fact]
    public void LineWithDurationFadesOutAutomatically()
    {
        LineEffectComp effect = AddLine();
        (effect.isLoop, effect.duration) = (false, 1f);
        RunFrames(0.3);
        // FadeIn restarts the duration of 1 s. Otherwise the fade-out would begin 0.7 s from here,
        // and the start would have moved by the check at 0.9 s.
        effect.FadeIn();
        RunFrames(0.9);
        AssertNear(default, Points[0]);
        RunFrames(0.3);
        // At 1.2 s the fade-out has used at most 0.2 s of 0.5 s, which puts the start at 1.6 or
        // less. The lower bound leaves room for the frame in which it begins.
        Assert.True(Points[0].x > 0.5f);
        int callbackCount = 0;
        // The automatic fade-out runs without a callback, so this call adds one to it instead of
        // being ignored.
        effect.FadeOut(() => callbackCount++);
        RunFrames(0.4);
        Assert.Equal(1, callbackCount);
    }

    [Theory]
    [InlineData(0f, 1f)]
    [InlineData(-1f, 0f)] // in the opposite direction of the line
    public void LinePathIsStretchedBetweenEnds(float x, float z)
    {
        WaypointPath path = new SceneObject("Path").AddComponent<WaypointPath>();
        path.transform.position = new(7f, 0f, 7f);
        // The path is a hump 1 high over a span of 2. Between ends 4 apart, the span doubles and
        // the height stays 1, so the middle of the 21 points lies at (2, 1, 0), wherever the path
        // object stands.
        path.points = [default, new(x, 1f, z), new(2f * x, 0f, 2f * z)];
        AddLine(path);
        RunFrames(0.3);
        Assert.Equal(21, Points.Length);
        AssertNear(default, Points[0]);
        AssertNear(new(2f, 1f, 0f), Points[10]);
        AssertNear(endPosition, Points[^1]);
        // The line also reaches its end if the path has a slope.
        path.points = [default, Vector3.up, new(x, 1f, z)];
        line.GetComponent<LineEffectComp>()!.ResetPath();
        RunFrames(0.3);
        AssertNear(endPosition, Points[^1]);
        // A path whose ends have the same position has no direction, so the line is straight.
        path.points = [default, Vector3.up, default];
        line.GetComponent<LineEffectComp>()!.ResetPath();
        RunFrames(0.3);
        Assert.Equal([default, endPosition], Points);
    }

    [Fact]
    public void CopyOfLineUsesItsOwnEnds()
    {
        Transform tip = new SceneObject("Tip").transform;
        // The tip must be a child of the line, since a copy takes the hierarchy along and
        // redirects references within it. The copied line then runs from (0, 1, 0) to (4, 1, 0).
        tip.SetParent(line.transform);
        tip.localPosition = endPosition;
        LineEffectComp effect = line.sceneObject.AddComponent<LineEffectComp>();
        effect.SetParam(ConnectType.T2T, line.transform, tip);
        LineRenderer copy = Engine
            .Object.Instantiate(line.sceneObject, Vector3.up, Quaternion.identity)
            .GetComponent<LineRenderer>()!;
        RunFrames(0.1);
        Assert.Equal([Vector3.up, Vector3.up + endPosition], [copy.GetPosition(0), copy.GetPosition(1)]);
    }

    [Fact]
    public void LineFollowsEndTransformsUntilDestroyed()
    {
        Transform target = new SceneObject("Target").transform;
        target.position = endPosition;
        LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
        (effect.connectType, effect.endTransform, effect.fadeSpeed) = (ConnectType.V2T, target, 100000f);
        Frame.Run(0.1);
        Frame.Run(0.1);
        Assert.Equal([default, endPosition], Points);
        target.position = Vector3.up;
        Frame.Run(0.1);
        AssertNear(Vector3.up, Points[1]);
        Engine.Object.DestroyImmediate(target.sceneObject);
        Frame.Run(0.1);
        Assert.Empty(Points);
        // Another target appears at the same position.
        target = new SceneObject("Target").transform;
        target.position = Vector3.up;
        effect.endTransform = target;
        Frame.Run(0.1);
        // The end is where it was last drawn, so comparing positions alone would not reveal that
        // the line must be drawn again.
        Assert.Equal([default, Vector3.up], Points);
        Engine.Object.DestroyImmediate(target.sceneObject);

        int callbackCount = 0;
        effect.FadeOut(() => callbackCount++);
        for (int i = 0; i < 4; i++)
            Frame.Run(0.1);
        Assert.Equal(1, callbackCount);
    }

    /// <summary>
    /// The ends of a line can be moved late in the frame: animations move hands, and a mount moves its rider, after the scripts
    /// have run.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void LineFollowsTargetsMovedInLateUpdate(bool usesScriptComponent)
    {
        Transform hand = new SceneObject("Hand").transform;
        hand.sceneObject.AddComponent<Riser>();
        if (usesScriptComponent)
            AddLine().SetParam(ConnectType.V2T, endTransform: hand);
        else
        {
            LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
            (effect.connectType, effect.endTransform, effect.fadeSpeed) = (ConnectType.V2T, hand, 100000f);
        }
        // The hand rises by 1 in each of the four frames. A line placed before that move would end
        // 1 below the hand.
        RunFrames(0.4);
        AssertNear(hand.position, Points[1]);
    }

    [UpdateOrder(UpdateOrderAttribute.Followers)]
    sealed class Riser : Component
    {
        public override void LateUpdate() => transform.position += Vector3.up;
    }

    [Fact]
    public void LineCurveIsAppliedBetweenEnds()
    {
        LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
        effect.connectType = ConnectType.V2V;
        (effect.startPosition, effect.endPosition) = (new(1f, 0f, 0f), new(1f, 3f, 4f));
        using var track = new MemoryStream();
        // The curve data is binary: a 4-byte float, a 4-byte integer and twelve floats, 56 bytes
        // in all. The types of the literals set the layout, so 2f and 3 must keep theirs.
        using var writer = new BinaryWriter(track);
        writer.Write(2f);
        writer.Write(3);
        foreach (float number in (float[])[0f, 0f, 0f, 0f, 0f, 0f, 1f, 1f, 0f, 2f, 0f, 0f])
            writer.Write(number);
        effect.trackData = track.ToArray();
        Frame.Run(0.1);
        AssertNear(new(1f, 0f, 0f), Points[0]);
        // The line spans 4 along Z with its middle raised to 2. The last point has height 0
        // although endPosition.y is 3, so the end's height is not taken over.
        AssertNear(new(1f, 2f, 2f), Points[1]);
        AssertNear(new(1f, 0f, 4f), Points[2]);
    }

    [Fact]
    public void LineTextureStopsAtZeroTimeScale()
    {
        line.sharedMaterial = new(Shader.Find("Effects/Line")!);
        LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
        effect.connectType = ConnectType.V2V;
        Frame.Run(0.1);
        Time.timeScale = 0f;
        try
        {
            Frame.Run(0.1);
            Material material = line.sharedMaterial!;
            Assert.Equal(0f, material.GetFloat("_MaskTexAnim"));
            float shownTime = material.GetFloat("_AnimPause");
            Time.timeScale = 1f;
            Frame.Run(0.1);
            Assert.Equal(1f, material.GetFloat("_MaskTexAnim"));
            // While paused, _AnimPause holds the time shown; afterwards it holds an offset to
            // subtract from the clock. If the pause began at 5 and the clock now reads 8, the
            // offset is 3 and the animation resumes at 5.
            Assert.Equal(shownTime, Time.unscaledTime % 314.15 - material.GetFloat("_AnimPause"), 1e-3);
        }
        finally
        {
            Time.timeScale = 1f;
        }
    }
}
