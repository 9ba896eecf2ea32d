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
        brain.defaultBlend = new(RigBlendStyle.Linear, 1f);
    }

    [Fact]
    public void BlendsFromThePictureThatIsSeenWhateverInterruptsIt()
    {
        AssertSeen(new(0f, 0f, -10f), 60f); // no rig camera yet
        RigCamera first = Place("first", new(10f, 0f, -10f), 1);
        first.lens = new(30f, 0.3f, 1000f);
        Frame.Run(0.1);
        AssertSeen(new(0f, 0f, -10f), 60f);
        Frames(5);
        AssertSeen(new(5f, 0f, -10f), 45f);
        Assert.Equal((first, true, 1f), (brain.liveCamera, brain.isBlending, brain.blendDuration));

        // The second camera takes over immediately; the first blend continues below it.
        RigCamera second = null!;
        MainThread.Post(() => second = Place("second", new(5f, 10f, -10f), 1));
        Frame.Run(0.1);
        second.lens = first.lens;
        AssertSeen(new(6f, 0f, -10f), 42f);
        Frames(2);
        AssertSeen(new(8f * 0.8f + 5f * 0.2f, 2f, -10f), 36f * 0.8f + 30f * 0.2f);
        // The second camera is destroyed during its blend: the view does not jump, and the next blend starts from it.
        Engine.Object.Destroy(second.sceneObject);
        Frame.Run(0.1);
        Vector3 seen = camera.transform.position;
        AssertNear(new((9f * 0.7f + 5f * 0.3f) * 0.9f + 10f * 0.1f, 3f * 0.9f, -10f), seen);
        Frames(8);
        Assert.True(brain.isBlending);
        Frames(2);
        AssertSeen(new(10f, 0f, -10f), 30f);
        Assert.False(brain.isBlending);
    }

    [Fact]
    public void TheHighestPriorityIsSeenAndOfEqualOnesTheLatest()
    {
        brain.defaultBlend.style = RigBlendStyle.Cut;
        var (a, b, c) = (Place("a", Vector3.right, 2), Place("b", Vector3.up, 2), Place("c", Vector3.forward, 1));
        Assert.Equal(b, Live());
        a.priority = 0;
        a.priority = 2;
        Assert.Equal(a, Live());
        a.enabled = false;
        Assert.Equal(b, Live());
        b.priority = -1;
        Assert.Equal(c, Live());
        AssertSeen(Vector3.forward, 60f);

        RigCamera? Live()
        {
            Frame.Run(0.01);
            return brain.liveCamera;
        }
    }

    [Fact]
    public void FollowsAndLooksUntilItsTargetsEnd()
    {
        brain.defaultBlend.time = 0f;
        var (followed, seen) = (new SceneObject("followed").transform, new SceneObject("seen").transform);
        RigCamera rig = Place("rig", default, 0);
        RigBody body = rig.sceneObject.AddComponent<RigBody>();
        body.followOffset = new(0f, 0f, -5f);
        (rig.follow, rig.lookAt) = (followed, seen);
        followed.eulerAngles = new(0f, 90f, 0f);
        followed.position = new(10f, 0f, 0f);
        seen.position = new(5f, 0f, 5f);
        Frame.Run(0.01);
        AssertSeen(new(5f, 0f, 0f), 60f);
        AssertNear(Vector3.forward, camera.transform.forward);
        body.bindingMode = RigBindingMode.WorldSpace;
        Frame.Run(0.01);
        AssertSeen(new(10f, 0f, -5f), 60f);
        Engine.Object.Destroy(followed.sceneObject);
        Engine.Object.Destroy(seen.sceneObject);
        Frames(2);
        AssertSeen(new(10f, 0f, -5f), 60f);
    }

    [Fact]
    public void StepsByHandOnceAFrameWithoutTouchingTheCamera()
    {
        brain.updateMode = RigUpdateMode.Manual;
        Place("rig", new(10f, 0f, -10f), 0);
        brain.Step();
        Frame.Run(0.1);
        Assert.Equal((4f, 4f), (brain.Step(4f).position.x, brain.Step(4f).position.x));
        Frame.Run(0.1);
        Assert.Equal(4f, brain.Step(-4f).position.x);
        Time.timeScale = 0f;
        Frame.Run(0.1);
        Assert.Equal(4f, brain.Step().position.x);
        brain.ignoreTimeScale = true;
        Frame.Run(0.1);
        Assert.Equal(5f, brain.Step().position.x, 1e-5f);
        Time.timeScale = 1f;
        AssertSeen(new(0f, 0f, -10f), 60f);
    }

    [Fact]
    public void CertainCamerasHaveBlendsOfTheirOwn()
    {
        RigBlend exact = new(),
            arriving = new(),
            leaving = new();
        var settings = new RigBlendSettings
        {
            blends =
            [
                new() { from = "a", blend = leaving },
                new() { to = "b", blend = arriving },
                new()
                {
                    from = "a",
                    to = "b",
                    blend = exact,
                },
            ],
        };
        Assert.Equal(
            [exact, arriving, leaving, null],
            new[] { settings.Find("a", "b"), settings.Find("c", "b"), settings.Find("a", "c"), settings.Find("c", "c") }
        );
        foreach (RigBlendStyle style in Enum.GetValues<RigBlendStyle>())
            Assert.Equal((0f, 1f), (new RigBlend(style, 1f).Evaluate(0f), new RigBlend(style, 1f).Evaluate(1f)));
    }

    [Fact]
    public void ALevelViewStaysLevelOnTheWay()
    {
        var a = new RigState(default, Quaternion.Euler(40f, 10f, 0f), RigLens.Default);
        var b = new RigState(default, Quaternion.Euler(20f, 170f, 0f), RigLens.Default);
        for (float share = 0f; share <= 1f; share += 0.1f)
            Assert.Equal(0f, (RigState.Blend(a, b, share).rotation * Vector3.right).y, 1e-4f);
    }

    void AssertSeen(Vector3 position, float fieldOfView)
    {
        AssertNear(position, camera.transform.position);
        Assert.Equal(fieldOfView, camera.fieldOfView, 1e-3f);
    }

    static RigCamera Place(string name, Vector3 position, int priority)
    {
        RigCamera rig = new SceneObject(name).AddComponent<RigCamera>();
        rig.transform.position = position;
        rig.priority = priority;
        return rig;
    }

    static void Frames(int count)
    {
        for (int i = 0; i < count; i++)
            Frame.Run(0.1);
    }
}
