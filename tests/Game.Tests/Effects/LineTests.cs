/*
 * Checks the positions that LineEffectComp and LineEffectHelper write to a LineRenderer while a
 * line grows, follows its ends and fades out. The constructor gives each test its own renderer, an
 * effect is added to the same scene object, and frames are run by hand through Pass or Frame.Run.
 * Points then reads back what the last frame left in the renderer. The fade times in AddLine and
 * the seconds given to Pass belong together, so changing one shifts the expected positions.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Effects;

/// <summary>Tests lines between two points, such as beams and chains.</summary>
public sealed class LineTests : EngineTest
{
    static readonly Vector3 end = new(4f, 0f, 0f);

    readonly LineRenderer line;

    public LineTests() => line = new SceneObject("Line").AddComponent<LineRenderer>();

    Vector3[] Points => [.. Enumerable.Range(0, line.positionCount).Select(line.GetPosition)];

    /// <summary>
    /// Runs from the origin to end, grows in 0.2 s and fades out in 0.5 s. ResetPath comes last,
    /// once path and ends are set, and must be called again when the points of the path change.
    /// </summary>
    LineEffectComp AddLine(WaypointPath? path = null)
    {
        LineEffectComp effect = line.sceneObject.AddComponent<LineEffectComp>();
        effect.pathContainer = path;
        (effect.fadeInTime, effect.fadeOutTime) = (0.2f, 0.5f);
        effect.SetParam(ConnectType.V2V, startPosition: default, endPosition: end);
        effect.ResetPath();
        return effect;
    }

    /// <summary>
    /// Splits the time into four frames, so that a fade is passed through in steps: 0.1 s becomes
    /// four frames of 0.025 s.
    /// </summary>
    static void Pass(double seconds)
    {
        for (int i = 0; i < 4; i++)
            Frame.Run(seconds / 4);
    }

    [Fact]
    public void ALineGrowsShrinksAndTellsItsEnd()
    {
        LineEffectComp effect = AddLine();
        Pass(0.1);
        AssertNear(end * 0.5f, Points[1]);
        Pass(0.2);
        AssertNear(end, Points[1]);
        // The growth is over after 0.2 s. A position set from outside must then stay, so the
        // effect may not keep writing the points of a finished line.
        line.SetPosition(1, Vector3.up);
        Pass(0.1);
        AssertNear(Vector3.up, Points[1]);

        int told = 0;
        effect.FadeOut(() => told++);
        // Half of the fade has passed, which pulls the near point to x = 2. The far point is back
        // at end, although it was moved to Vector3.up before.
        Pass(0.25);
        AssertNear(end * 0.5f, Points[0]);
        AssertNear(end, Points[1]);
        Assert.Equal(0, told);
        // A second call during the fade neither restarts it nor adds its callback: after 0.55 s
        // the line is gone and told is 1, not 11.
        effect.FadeOut(() => told += 10);
        Pass(0.3);
        Assert.Equal(1, told);
        Assert.Empty(Points);
        Assert.False(effect.IsPlaying());
        // Nothing is left to fade, so the callback runs within the call.
        effect.FadeOut(() => told += 100);
        Assert.Equal(101, told);
    }

    [Fact]
    public void AShrinkingLineThatIsSwitchedOffIsGone()
    {
        LineEffectComp effect = AddLine();
        Pass(0.3);
        int told = 0;
        effect.FadeOut(() => told++);
        // No frame can finish the fade while the object is inactive, so deactivation itself must
        // end it and run the callback.
        line.sceneObject.SetActive(false);
        Assert.Equal((1, false), (told, effect.IsPlaying()));
        line.sceneObject.SetActive(true);
        Pass(0.3);
        Assert.Equal((1, true), (told, effect.IsPlaying()));
    }

    [Fact]
    public void ALineWithADurationFadesOutByItself()
    {
        LineEffectComp effect = AddLine();
        (effect.isLoop, effect.duration) = (false, 1f);
        Pass(0.3);
        // FadeIn starts the duration anew. Counted from the first start, 1.2 s would have passed
        // after the next step and the near point would have moved.
        effect.FadeIn();
        Pass(0.9);
        AssertNear(default, Points[0]);
        Pass(0.3);
        Assert.True(Points[0].x > 0.5f);
        int told = 0;
        // This joins the fade that the duration has started. A restarted fade would need 0.5 s and
        // would not be over after 0.4 s.
        effect.FadeOut(() => told++);
        Pass(0.4);
        Assert.Equal(1, told);
    }

    [Theory]
    [InlineData(0f, 1f)]
    [InlineData(-1f, 0f)] // in the opposite direction of the line
    public void APathIsStretchedButNotRaised(float x, float z)
    {
        WaypointPath path = new SceneObject("Path").AddComponent<WaypointPath>();
        path.transform.position = new(7f, 0f, 7f);
        path.points = [default, new(x, 1f, z), new(2f * x, 0f, 2f * z)];
        AddLine(path);
        Pass(0.3);
        Assert.Equal(21, Points.Length);
        AssertNear(default, Points[0]);
        AssertNear(new(2f, 1f, 0f), Points[10]);
        AssertNear(end, Points[^1]);
        // The line also reaches its end if the path has a slope.
        path.points = [default, Vector3.up, new(x, 1f, z)];
        line.GetComponent<LineEffectComp>()!.ResetPath();
        Pass(0.3);
        AssertNear(end, Points[^1]);
        // A path whose ends have the same position has no direction, so the line is straight.
        path.points = [default, Vector3.up, default];
        line.GetComponent<LineEffectComp>()!.ResetPath();
        Pass(0.3);
        Assert.Equal([default, end], Points);
    }

    [Fact]
    public void ATemplateMayHaveALineBetweenItsOwnParts()
    {
        Transform tip = new SceneObject("Tip").transform;
        tip.SetParent(line.transform);
        tip.localPosition = end;
        LineEffectComp effect = line.sceneObject.AddComponent<LineEffectComp>();
        // Both ends are parts of the template, so the copy must use its own counterparts. With
        // those of the template, its line would start at the origin instead of at Vector3.up.
        effect.SetParam(ConnectType.T2T, line.transform, tip);
        LineRenderer copy = Engine
            .Object.Instantiate(line.sceneObject, Vector3.up, Quaternion.identity)
            .GetComponent<LineRenderer>()!;
        Pass(0.1);
        Assert.Equal([Vector3.up, Vector3.up + end], [copy.GetPosition(0), copy.GetPosition(1)]);
    }

    [Fact]
    public void AnEffectHoldsOnToItsEnds()
    {
        Transform target = new SceneObject("Target").transform;
        target.position = end;
        LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
        (effect.connectType, effect.endTransform, effect.fadeSpeed) = (ConnectType.V2T, target, 100000f);
        Frame.Run(0.1);
        Frame.Run(0.1);
        Assert.Equal([default, end], Points);
        target.position = Vector3.up;
        Frame.Run(0.1);
        AssertNear(Vector3.up, Points[1]);
        Engine.Object.DestroyImmediate(target.sceneObject);
        Frame.Run(0.1);
        Assert.Empty(Points);
        // Another target appears at the same position.
        target = new SceneObject("Target").transform;
        target.position = Vector3.up;
        // The end position equals the last one drawn, so a check for changed positions alone would
        // leave the line empty.
        effect.endTransform = target;
        Frame.Run(0.1);
        Assert.Equal([default, Vector3.up], Points);
        Engine.Object.DestroyImmediate(target.sceneObject);

        int told = 0;
        effect.FadeOut(() => told++);
        for (int i = 0; i < 4; i++)
            Frame.Run(0.1);
        Assert.Equal(1, told);
    }

    /// <summary>Animations move hands, and a mount moves its rider, after the scripts have run.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ALineIsNotBehindWhatMovesLate(bool isOfScripts)
    {
        Transform hand = new SceneObject("Hand").transform;
        hand.sceneObject.AddComponent<Riser>();
        if (isOfScripts)
            AddLine().SetParam(ConnectType.V2T, endTransform: hand);
        else
        {
            LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
            (effect.connectType, effect.endTransform, effect.fadeSpeed) = (ConnectType.V2T, hand, 100000f);
        }
        // The growth is over by now, so the far point must be at the hand. The hand rises by one
        // in each frame, and a line that read it before Riser ran would end one unit too low.
        Pass(0.4);
        AssertNear(hand.position, Points[1]);
    }

    [UpdateOrder(UpdateOrderAttribute.Followers)]
    sealed class Riser : Component
    {
        public override void LateUpdate() => transform.position += Vector3.up;
    }

    [Fact]
    public void ABendLiesBetweenTheEndsWhateverTheirDirection()
    {
        LineEffectHelper effect = line.sceneObject.AddComponent<LineEffectHelper>();
        effect.connectType = ConnectType.V2V;
        (effect.startPosition, effect.endPosition) = (new(1f, 0f, 0f), new(1f, 3f, 4f));
        // BinaryWriter passes these numbers straight to the stream, so ToArray sees them all
        // without a flush. The literals choose the overloads: 2f is written as a float, 3 as a
        // 32-bit integer.
        using var track = new MemoryStream();
        using var writer = new BinaryWriter(track);
        writer.Write(2f);
        writer.Write(3);
        foreach (float number in (float[])[0f, 0f, 0f, 0f, 0f, 0f, 1f, 1f, 0f, 2f, 0f, 0f])
            writer.Write(number);
        effect.trackData = track.ToArray();
        Frame.Run(0.1);
        // The ends are 4 apart along z and 3 in height. The points advance to z = 2 and z = 4, but
        // the last one stays at height 0.
        AssertNear(new(1f, 0f, 0f), Points[0]);
        AssertNear(new(1f, 2f, 2f), Points[1]);
        AssertNear(new(1f, 0f, 4f), Points[2]);
    }

    [Fact]
    public void PicturesOnALineStandStillWithTheGame()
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
            // While time stands still, this is the moment at which the picture stopped. Afterwards
            // _AnimPause is an offset that, subtracted from the wrapped unscaled time, must give
            // the same moment, so that the picture goes on without a jump.
            float shown = material.GetFloat("_AnimPause");
            Time.timeScale = 1f;
            Frame.Run(0.1);
            Assert.Equal(1f, material.GetFloat("_MaskTexAnim"));
            Assert.Equal(shown, Time.unscaledTime % 314.15 - material.GetFloat("_AnimPause"), 1e-3);
        }
        finally
        {
            Time.timeScale = 1f;
        }
    }
}
