/*
 * Runs a RigBrain on a real Camera through simulated frames and checks the resulting view. The
 * constructor puts the camera at z = -10 and sets a linear blend of one second. xUnit builds a new
 * instance for each test, so the camera and brain are not shared between tests. Most tests create
 * rig cameras, run frames and read the camera through AssertView; the last two check blend lookup
 * and state blending without frames.
 */
using Engine;
using Engine.CameraRig;
using EngineTests;

namespace AnimationTests.CameraRig;

public sealed class RigTests : EngineTest
{
    readonly Camera camera;
    readonly RigBrain brain;

    public RigTests()
    {
        camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.position = new(0f, 0f, -10f);
        brain = camera.sceneObject.AddComponent<RigBrain>();
        // With a linear blend of 1 s, every frame of 0.1 s adds a tenth to the weight. The
        // expected positions below are computed from that.
        brain.defaultBlend = new(RigBlendStyle.Linear, 1f);
    }

    [Fact]
    public void InterruptedBlendContinuesFromCurrentView()
    {
        AssertView(new(0f, 0f, -10f), 60f); // no rig camera yet
        RigCamera first = CreateRigCamera("first", new(10f, 0f, -10f), 1);
        first.lens = new(30f, 0.3f, 1000f);
        // The frame that finds the first rig camera starts the blend at weight 0, so the view has
        // not moved yet. Five more frames give weight 0.5: x = 5 and a field of view halfway from
        // 60 to 30.
        Frame.Run(0.1);
        AssertView(new(0f, 0f, -10f), 60f);
        RunFrames(5);
        AssertView(new(5f, 0f, -10f), 45f);
        Assert.Equal((first, true, 1f), (brain.liveCamera, brain.isBlending, brain.blendDuration));

        // The second camera takes over immediately; the first blend continues below it.
        RigCamera second = null!;
        // Posting creates the camera inside the next frame. That frame starts its blend at weight
        // 0 while the first blend reaches 0.6, hence x = 6 and a field of view of 60 - 0.6 * 30 =
        // 42.
        MainThread.Post(() => second = CreateRigCamera("second", new(5f, 10f, -10f), 1));
        Frame.Run(0.1);
        second.lens = first.lens;
        AssertView(new(6f, 0f, -10f), 42f);
        RunFrames(2);
        // The first blend is at 0.8 (x = 8, field of view 36) and the second at 0.2 above it.
        AssertView(new(8f * 0.8f + 5f * 0.2f, 2f, -10f), 36f * 0.8f + 30f * 0.2f);
        // The second camera is destroyed during its blend: the view does not jump, and the next blend starts from it.
        Engine.Object.Destroy(second.sceneObject);
        Frame.Run(0.1);
        Vector3 lastPosition = camera.transform.position;
        // The old blends still advance, to 0.9 and 0.3, while the blend back to the first camera
        // already has weight 0.1. That gives x = 7.8 * 0.9 + 1 = 8.02.
        AssertNear(new((9f * 0.7f + 5f * 0.3f) * 0.9f + 10f * 0.1f, 3f * 0.9f, -10f), lastPosition);
        // Eight more frames bring the weight to 0.9, so the blend is still running; the next two
        // complete it with a frame to spare.
        RunFrames(8);
        Assert.True(brain.isBlending);
        RunFrames(2);
        AssertView(new(10f, 0f, -10f), 30f);
        Assert.False(brain.isBlending);
    }

    [Fact]
    public void HighestPriorityAndLatestCameraIsLive()
    {
        brain.defaultBlend.style = RigBlendStyle.Cut;
        var (a, b, c) = (
            CreateRigCamera("a", Vector3.right, 2),
            CreateRigCamera("b", Vector3.up, 2),
            CreateRigCamera("c", Vector3.forward, 1)
        );
        Assert.Equal(b, RunAndGetLiveCamera());
        // Changing the priority and restoring it makes this camera the latest of the two with
        // priority 2, so it wins the tie although it was created first.
        a.priority = 0;
        a.priority = 2;
        Assert.Equal(a, RunAndGetLiveCamera());
        a.enabled = false;
        Assert.Equal(b, RunAndGetLiveCamera());
        b.priority = -1;
        Assert.Equal(c, RunAndGetLiveCamera());
        AssertView(Vector3.forward, 60f);

        RigCamera? RunAndGetLiveCamera()
        {
            Frame.Run(0.01);
            return brain.liveCamera;
        }
    }

    [Fact]
    public void RigCameraKeepsPoseAfterTargetsAreDestroyed()
    {
        brain.defaultBlend.time = 0f;
        var (followTarget, lookTarget) = (new SceneObject("followed").transform, new SceneObject("seen").transform);
        RigCamera rig = CreateRigCamera("rig", default, 0);
        RigBody body = rig.sceneObject.AddComponent<RigBody>();
        body.followOffset = new(0f, 0f, -5f);
        (rig.follow, rig.lookAt) = (followTarget, lookTarget);
        // The turn of 90 degrees carries the offset (0, 0, -5) to (-5, 0, 0), so the rig stands at
        // x = 5 and sees the look target straight along +z.
        followTarget.eulerAngles = new(0f, 90f, 0f);
        followTarget.position = new(10f, 0f, 0f);
        lookTarget.position = new(5f, 0f, 5f);
        Frame.Run(0.01);
        AssertView(new(5f, 0f, 0f), 60f);
        AssertNear(Vector3.forward, camera.transform.forward);
        // In world space the offset ignores the rotation of the target: (10, 0, 0) + (0, 0, -5).
        body.bindingMode = RigBindingMode.WorldSpace;
        Frame.Run(0.01);
        AssertView(new(10f, 0f, -5f), 60f);
        Engine.Object.Destroy(followTarget.sceneObject);
        Engine.Object.Destroy(lookTarget.sceneObject);
        RunFrames(2);
        AssertView(new(10f, 0f, -5f), 60f);
    }

    [Fact]
    public void ManualStepAdvancesOncePerFrameWithoutMovingCamera()
    {
        brain.updateMode = RigUpdateMode.Manual;
        CreateRigCamera("rig", new(10f, 0f, -10f), 0);
        // The first step only starts the blend. Later steps scale the frame time by their
        // argument: 4 * 0.1 s gives weight 0.4 and x = 4, and a second step in the same frame adds
        // nothing.
        brain.Step();
        Frame.Run(0.1);
        Assert.Equal((4f, 4f), (brain.Step(4f).position.x, brain.Step(4f).position.x));
        Frame.Run(0.1);
        // A negative factor does not run the blend backwards.
        Assert.Equal(4f, brain.Step(-4f).position.x);
        Time.timeScale = 0f;
        Frame.Run(0.1);
        Assert.Equal(4f, brain.Step().position.x);
        brain.ignoreTimeScale = true;
        Frame.Run(0.1);
        Assert.Equal(5f, brain.Step().position.x, 1e-5f);
        Time.timeScale = 1f;
        // In manual mode the steps only return the state; the camera itself stays where the
        // constructor put it.
        AssertView(new(0f, 0f, -10f), 60f);
    }

    [Fact]
    public void BlendSettingsPreferMostSpecificCameraPair()
    {
        RigBlend exactMatch = new(),
            toMatch = new(),
            fromMatch = new();
        var settings = new RigBlendSettings
        {
            blends =
            [
                new() { from = "a", blend = fromMatch },
                new() { to = "b", blend = toMatch },
                new()
                {
                    from = "a",
                    to = "b",
                    blend = exactMatch,
                },
            ],
        };
        // The pair a, b fits all three entries, and the exact one wins although it is last in the
        // list. A pair that fits none yields null.
        Assert.Equal(
            [exactMatch, toMatch, fromMatch, null],
            new[] { settings.Find("a", "b"), settings.Find("c", "b"), settings.Find("a", "c"), settings.Find("c", "c") }
        );
        foreach (RigBlendStyle style in Enum.GetValues<RigBlendStyle>())
            Assert.Equal((0f, 1f), (new RigBlend(style, 1f).Evaluate(0f), new RigBlend(style, 1f).Evaluate(1f)));
    }

    [Fact]
    public void BlendOfLevelViewsStaysLevel()
    {
        // The views are 160 degrees of yaw apart with different pitch, where plain spherical
        // interpolation would roll the horizon. A right vector with y = 0 means no roll.
        var a = new RigState(default, Quaternion.Euler(40f, 10f, 0f), RigLens.Default);
        var b = new RigState(default, Quaternion.Euler(20f, 170f, 0f), RigLens.Default);
        for (float weight = 0f; weight <= 1f; weight += 0.1f)
            Assert.Equal(0f, (RigState.Blend(a, b, weight).rotation * Vector3.right).y, 1e-4f);
    }

    void AssertView(Vector3 position, float fieldOfView)
    {
        AssertNear(position, camera.transform.position);
        Assert.Equal(fieldOfView, camera.fieldOfView, 1e-3f);
    }

    static RigCamera CreateRigCamera(string name, Vector3 position, int priority)
    {
        RigCamera rig = new SceneObject(name).AddComponent<RigCamera>();
        rig.transform.position = position;
        rig.priority = priority;
        return rig;
    }

    static void RunFrames(int count)
    {
        for (int i = 0; i < count; i++)
            Frame.Run(0.1);
    }
}
