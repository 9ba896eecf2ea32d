using Engine;
using Engine.CameraRig;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>
/// Compares the same camera movement at 20 and at 200 frames per second, at the times at which both have a frame.
/// </summary>
public sealed class FrameRateTests : CameraTest
{
    readonly List<RigState> views = [];

    public static TheoryData<string> Names => [.. modes.Keys, "Follow", "Talk", "Pack", "Shake"];

    [Theory]
    [MemberData(nameof(Names))]
    public void TheCameraMovesTheSameAtEveryFrameRate(string name)
    {
        RigState start = Seen;
        RigState[] few = Fly(name, 20);
        (camera.transform.position, camera.transform.rotation, camera.fieldOfView) = (start.position, start.rotation, 60f);
        RigState[] many = Fly(name, 200);
        Assert.Equal((40, 40), (few.Length, many.Length));
        // The dynamic mode turns when the player has moved far enough, but only at a frame.
        float most = name == "Dynamic" ? 0.2f : 0.05f;
        for (int i = 0; i < few.Length; i++)
            AssertSame(many[i], few[i], most);
        if (name != "HangUp" && name != "SetPosition")
            Assert.Contains(few, view => Vector3.Distance(view.position, start.position) > 0.5f);
    }

    /// <summary>Runs two seconds in which the player walks. Returns the view at every twentieth of a second.</summary>
    RigState[] Fly(string name, int framesPerSecond)
    {
        views.Clear();
        player.transform.position = default;
        MainThread.Post(() => Begin(name));
        Frame.Run(0.0);
        double began = Time.time;
        Walker walker = player.AddComponent<Walker>();
        walker.began = began;
        Frame.Rendering.Add(Note);
        Frames(2.0, 1.0 / framesPerSecond);
        Frame.Rendering.Remove(Note);
        Engine.Object.DestroyImmediate(walker);
        manager.ClearMode();
        if (SceneObject.Find("rig") is { } rig)
            Engine.Object.DestroyImmediate(rig);
        return [.. views];

        void Note()
        {
            double frames = (Time.time - began) * 20.0;
            if (Math.Abs(frames - Math.Round(frames)) < 0.01)
                views.Add(Seen);
        }
    }

    void Begin(string name)
    {
        if (modes.TryGetValue(name, out var make))
        {
            BaseCameraMode mode = make(this);
            manager.AddMode(mode);
            player.GetComponent<Dragger>()?.enabled = false;
            if (mode is CameraManualMode manual)
                player.AddComponent<Dragger>().mode = manual;
            return;
        }
        if (name == "Shake")
        {
            manager.AddPostMode(new CameraShakeMode() { modeName = "Shake" });
            CameraShake shake = player.AddComponent<CameraShake>();
            (shake.duration, shake.shakeCounts, shake.delay, shake.direction) = (1.2f, 3f, 0.33f, Vector3.right);
            return;
        }
        // The rig moves by itself and carries the camera.
        Transform rig = new SceneObject("rig").transform;
        Transform rotation = new SceneObject("rotation").transform;
        rotation.SetParent(rig);
        foreach (string point in new[] { "StartPoint", "EndPoint", "tran" })
            new SceneObject(point).transform.SetParent(rotation);
        rig.position = camera.transform.position;
        CameraComp comp = rig.sceneObject.AddComponent<CameraComp>();
        comp.SetTarget(player, player.transform.position - rig.position + Vector3.right, 5f);
        if (name == "Talk")
            comp.EnterDialogueMode(player, 1f, 30f, 2f, "head");
        else if (name == "Pack")
            comp.EnterOpenPackMode(0.8f, 40f, 1f, default, new(0f, 0f, 4f), 0.1f, 500f);
        rig.sceneObject.AddComponent<Carried>().moved = camera.transform;
    }

    /// <summary>Moves the object along a curve, like a player who uses the keyboard.</summary>
    sealed class Walker : Component
    {
        internal double began;

        public override void Update()
        {
            float time = (float)(Time.time - began);
            transform.position = new(3f * time, 0f, 2f * MathF.Sin(time * 2f));
        }
    }

    /// <summary>Simulates a stick that is held to one side.</summary>
    sealed class Dragger : Component
    {
        internal CameraManualMode mode = null!;

        public override void Update()
        {
            mode.UpdateRotate(new(0.5f, 0.2f, 0f));
            mode.UpdateMove(new(0.3f, 0.5f, 0f));
        }
    }

    /// <summary>Keeps the camera at the close-up point of the rig.</summary>
    [UpdateOrder(UpdateOrderAttribute.CameraRigs + 1)]
    sealed class Carried : Component
    {
        internal Transform moved = null!;

        public override void LateUpdate()
        {
            Transform point = transform.Find("rotation/tran")!;
            moved.SetPositionAndRotation(point.position, point.rotation);
        }
    }
}
