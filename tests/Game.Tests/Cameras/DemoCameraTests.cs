/*
 * Drives the demo cameras with simulated input and compares where they end up. Each test puts a
 * camera component on cameraObject, aims it at target, feeds InputEvents and runs frames of 0.01
 * s. The input has to be queued before Frame.Run, because the components read it during the frame,
 * and InputEvents.BeginFrame follows so that the next frame starts with fresh input.
 */
using Engine;
using Engine.Platform;
using EngineTests;
using HalvornComponent.Rumtime;

namespace GameTests.Cameras;

/// <summary>Tests the demo cameras, which read mouse, keys and touches themselves.</summary>
public sealed class DemoCameraTests : EngineTest
{
    readonly SceneObject cameraObject;
    readonly SceneObject target;

    public DemoCameraTests()
    {
        cameraObject = new SceneObject("eye");
        target = new SceneObject("target");
        target.transform.position = new(5f, 0f, 0f);
    }

    [Fact]
    public void MouseAndTouchesOrbitTarget()
    {
        cameraObject.transform.eulerAngles = new(30f, 90f, 0f);
        cameraObject.AddComponent<Rigidbody>();
        var orbit = cameraObject.AddComponent<DemoConfigurableMouseOrbit>();
        orbit.target = target.transform;
        Frame.Run(0.01);
        // The orbit takes its start angles from the camera: x holds the yaw (90) and y the pitch
        // (30), hence the swapped order here.
        AssertNear(new(30f, 90f, 0f), new(orbit.y, orbit.x, 0f));
        Assert.True(cameraObject.GetComponent<Rigidbody>()!.freezeRotation);

        MoveMouse(new(20f, -100f)); // the mouse button is not pressed
        AssertNear(new(30f, 90f, 0f), new(orbit.y, orbit.x, 0f));
        InputEvents.MouseButton(0, true);
        MoveMouse(new(20f, -100f));
        // From (90, 30), a movement of 20 adds 10 to the yaw and one of -100 adds 24 to the pitch.
        Assert.Equal(
            (100f, 54f),
            (orbit.x, orbit.y),
            (a, b) => MathF.Abs(a.Item1 - b.Item1) + MathF.Abs(a.Item2 - b.Item2) < 0.01f
        );
        MoveMouse(new(0f, -1000f)); // limited to straight above
        Assert.Equal(90f, orbit.y);
        InputEvents.MouseButton(0, false);
        // At a pitch of 90 the camera is straight above the target at x = 5, so the height of 3 is
        // the orbit distance.
        AssertNear(new(5f, 3f, 0f), cameraObject.transform.position);

        InputEvents.MouseWheel(new(0f, 1f));
        MoveMouse(default);
        Assert.Equal(2.7f, orbit.distance, 0.001f);
        for (int i = 0; i < 3; i++)
            MoveMouse(default); // the wheel is also reported as two touches, which must not count again
        Assert.Equal(2.7f, orbit.distance, 0.001f);
        InputEvents.HasTouchScreen = true;
        InputEvents.FingerDown(1, new(100f, 100f));
        InputEvents.FingerDown(2, new(200f, 100f));
        MoveMouse(default);
        InputEvents.FingerMove(2, new(202f, 100f));
        MoveMouse(default);
        Assert.Equal(2.7f * 0.8f, orbit.distance, 0.001f);
        // The gap between the fingers jumps from 102 to 800, which would push the distance below
        // zero if it were not stopped at 0.2.
        InputEvents.FingerMove(2, new(900f, 100f));
        MoveMouse(default);
        Assert.Equal(0.2f, orbit.distance);
        InputEvents.FingerUp(1);
        InputEvents.FingerUp(2);
        MoveMouse(default);
        MoveMouse(default);
        InputEvents.HasTouchScreen = false;
        Engine.Object.Destroy(target);
        // Nothing is asserted here: the frame only has to run with the target gone.
        MoveMouse(default);
    }

    [Fact]
    public void CameraCentersOnBoundsOfLargeTarget()
    {
        target.transform.localScale = new(3f, 3f, 3f);
        target.AddComponent<MeshFilter>().sharedMesh = new() { bounds = new(Vector3.up, Vector3.one) };
        target.AddComponent<MeshRenderer>();
        cameraObject.AddComponent<DemoConfigurableMouseOrbit>().target = target.transform;
        Frame.Run(0.01);
        // The centre (0, 1, 0) of the bounds is scaled by 3 and moved by 5 to (5, 3, 0), and the
        // camera stands 3 behind it.
        AssertNear(new(5f, 3f, -3f), cameraObject.transform.position);
    }

    [Fact]
    public void MouseWheelChangesFollowDistance()
    {
        CameraFollow follow = cameraObject.AddComponent<CameraFollow>();
        (follow.target, follow.camera_euler_x, follow.camera_dist) = (target, 90f, 10f);
        InputEvents.MouseWheel(new(0f, 5f));
        InputEvents.Key(KeyCode.G, true);
        Frame.Run(0.01);
        InputEvents.Key(KeyCode.G, false);
        InputEvents.BeginFrame();
        // Looking straight down, the distance is the height: 10 plus 5 from the wheel. Here the
        // wheel adds distance, while in the orbit camera the same direction reduces it.
        AssertNear(new(5f, 15f, 0f), cameraObject.transform.position);
        Assert.Equal(0.1f, follow.camera_euler_y);
    }

    static void MoveMouse(Vector2 movement)
    {
        InputEvents.MouseMove(default, movement);
        Frame.Run(0.01);
        InputEvents.BeginFrame();
    }
}
