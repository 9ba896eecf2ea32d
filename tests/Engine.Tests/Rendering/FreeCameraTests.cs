/*
 * Drives a FreeCamera with injected input events and simulated frames, then checks its transform.
 * The tests press a key or button and don't release it, so ReleaseAll runs before and after each
 * test to keep held input from leaking into others.
 */
using Engine;
using Engine.Platform;
using EngineTests.Devices;

namespace EngineTests.Rendering;

public class FreeCameraTests : EngineTest
{
    readonly FreeCamera camera;

    public FreeCameraTests()
    {
        InputTests.ReleaseAll();
        camera = new SceneObject("Camera").AddComponent<FreeCamera>();
    }

    public override void Dispose()
    {
        InputTests.ReleaseAll();
        base.Dispose();
    }

    [Fact]
    public void KeysMoveItWhereItLooksAndNotBelowTheGround()
    {
        camera.lowest = -1f;
        camera.transform.rotation = Quaternion.Euler(30f, 90f, 0f);
        InputEvents.Key(KeyCode.W, true);
        // Sixty frames make one second, so x cannot exceed the speed. At a pitch of 30 degrees, 3
        // units along x would mean a drop of about 1.7, which is enough to reach the limit of -1.
        for (int i = 0; i < 60; i++)
            Frame.Run(1.0 / 60.0);
        Vector3 place = camera.transform.position;
        Assert.InRange(place.x, 3f, camera.speed);
        Assert.Equal((-1f, 0f), (place.y, MathF.Round(place.z, 3)));
    }

    [Fact]
    public void TheMouseTurnsItWhileAButtonIsHeld()
    {
        InputEvents.MouseMove(new(10f, 0f), new(10f, 0f));
        Frame.Run(0.01);
        Assert.Equal(Quaternion.identity, camera.transform.rotation);
        InputEvents.MouseButton(0, true);
        InputEvents.MouseMove(new(20f, 0f), new(10f, 1000f));
        Frame.Run(0.01);
        Vector3 angles = camera.transform.eulerAngles;
        Assert.InRange(angles.y, 1f, 10f);
        // The huge vertical movement drives the pitch into its limit: 275 degrees is 85 degrees
        // upwards.
        Assert.Equal(275f, angles.x, 1f);
    }
}
