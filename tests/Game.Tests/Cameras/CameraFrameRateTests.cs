using Engine;
using Engine.CameraRig;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>
/// Compares the same camera movement at 20 and at 200 frames per second, at the times at which both have a frame.
/// </summary>
public sealed class CameraFrameRateTests : CameraTest
{
    readonly List<RigState> views = [];

    public static TheoryData<string> CaseNames => [.. modeFactories.Keys, "Follow", "Talk", "Pack", "Shake"];

    [Theory]
    [MemberData(nameof(CaseNames))]
    public void CameraMovesEquallyAtAnyFrameRate(string name)
    {
        RigState start = CurrentView;
        RigState[] slowViews = RunMovement(name, 20);
        (camera.transform.position, camera.transform.rotation, camera.fieldOfView) = (start.position, start.rotation, 60f);
        RigState[] fastViews = RunMovement(name, 200);
        Assert.Equal((40, 40), (slowViews.Length, fastViews.Length));
        // The dynamic mode turns when the player has moved far enough, but only at a frame.
        float tolerance = name == "Dynamic" ? 0.2f : 0.05f;
        for (int i = 0; i < slowViews.Length; i++)
            AssertSameView(fastViews[i], slowViews[i], tolerance);
        if (name != "HangUp" && name != "SetPosition")
            Assert.Contains(slowViews, view => Vector3.Distance(view.position, start.position) > 0.5f);
    }

    /// <summary>Runs two seconds in which the player walks. Returns the view at every twentieth of a second.</summary>
    RigState[] RunMovement(string name, int framesPerSecond)
    {
        views.Clear();
        player.transform.position = default;
        MainThread.Post(() => StartMovement(name));
        Frame.Run(0.0);
        double startTime = Time.time;
        Walker walker = player.AddComponent<Walker>();
        walker.startTime = startTime;
        Frame.Rendering.Add(RecordView);
        RunFrames(2.0, 1.0 / framesPerSecond);
        Frame.Rendering.Remove(RecordView);
        Engine.Object.DestroyImmediate(walker);
        manager.ClearMode();
        if (SceneObject.Find("rig") is { } rig)
            Engine.Object.DestroyImmediate(rig);
        return [.. views];

        void RecordView()
        {
            double frames = (Time.time - startTime) * 20.0;
            if (Math.Abs(frames - Math.Round(frames)) < 0.01)
                views.Add(CurrentView);
        }
    }

    void StartMovement(string name)
    {
        if (modeFactories.TryGetValue(name, out var createMode))
        {
            BaseCameraMode mode = createMode(this);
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
        CameraComp cameraRig = rig.sceneObject.AddComponent<CameraComp>();
        cameraRig.SetTarget(player, player.transform.position - rig.position + Vector3.right, 5f);
        if (name == "Talk")
            cameraRig.EnterDialogueMode(player, 1f, 30f, 2f, "head");
        else if (name == "Pack")
            cameraRig.EnterOpenPackMode(0.8f, 40f, 1f, default, new(0f, 0f, 4f), 0.1f, 500f);
        rig.sceneObject.AddComponent<CloseUpFollower>().cameraTransform = camera.transform;
    }

    /// <summary>Moves the object along a curve, like a player who uses the keyboard.</summary>
    sealed class Walker : Component
    {
        internal double startTime;

        public override void Update()
        {
            float time = (float)(Time.time - startTime);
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
    sealed class CloseUpFollower : Component
    {
        internal Transform cameraTransform = null!;

        public override void LateUpdate()
        {
            Transform point = transform.Find("rotation/tran")!;
            cameraTransform.SetPositionAndRotation(point.position, point.rotation);
        }
    }
}
