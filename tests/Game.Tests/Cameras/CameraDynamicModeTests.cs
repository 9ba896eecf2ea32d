/*
 * Tests the movement of CameraDynamicMode, which follows a list of models. The tests place the
 * camera, add a mode from CreateMode to the manager, move the player to x = 10 and run frames. The
 * camera is then expected 10 units to the right of its start, or unmoved if the speed is not
 * positive. AngleSigned is tested separately as a static function.
 */
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class CameraDynamicModeTests : CameraTest
{
    readonly Vector3 startPosition = new(0f, 10f, -20f);

    /// <summary>
    /// Starts the camera far away from startPosition. Tests that expect a movement set the position
    /// themselves, while the test without positive speed relies on the camera staying out here.
    /// </summary>
    public CameraDynamicModeTests() => camera.transform.position = new(500f, 10f, -20f);

    [Fact]
    public void CameraAcceleratesCruisesAndStopsAtTarget()
    {
        camera.transform.position = startPosition;
        manager.AddMode(CreateMode(speed: 10f));
        // The mode runs once before the player moves, so the movement is measured from rest.
        Frame.Run(0.01);
        player.transform.position = new(10f, 0f, 0f);
        List<float> speeds = [];
        for (int i = 0; i < 300; i++)
        {
            Vector3 previousPosition = CurrentView.position;
            Frame.Run(0.01);
            speeds.Add(Vector3.Distance(previousPosition, CurrentView.position) / 0.01f);
        }
        // The distance is 10. The camera accelerates on the first fifth of it and slows down on the last fifth.
        AssertPosition(startPosition + new Vector3(10f, 0f, 0f), 0.15f);
        // With constant acceleration, reaching speed 10 within 2 units takes 0.4 s. The 6 units at
        // full speed then last until 1.0 s and braking until 1.4 s. Frame 60 thus lies in the
        // cruise, frame 10 has a speed of about 2.6, and the last of the 300 frames comes long
        // after the stop.
        Assert.Equal(10f, speeds[60], 0.1f);
        Assert.InRange(speeds[10], 2f, 5f);
        Assert.Equal(0f, speeds[^1]);
    }

    [Theory]
    [InlineData(-3f)]
    [InlineData(0f)]
    public void CameraDoesNotMoveWithoutPositiveSpeed(float speed)
    {
        manager.AddMode(CreateMode(speed));
        player.transform.position = new(10f, 0f, 0f);
        RunFrames(0.5);
        AssertNear(new(500f, 10f, -20f), CurrentView.position);
    }

    [Fact]
    public void CameraReachesLastTargetAfterModelsAreDestroyed()
    {
        camera.transform.position = startPosition;
        manager.AddMode(CreateMode(speed: 10f));
        player.transform.position = new(10f, 0f, 0f);
        // Ten units at a speed of 10 take at least a second, so the camera is still on its way
        // when the player disappears.
        RunFrames(0.3);
        Engine.Object.DestroyImmediate(player);
        RunFrames(3.0);
        AssertPosition(startPosition + new Vector3(10f, 0f, 0f), 0.15f);
    }

    [Fact]
    public void ModeMovesCameraAgainWhenAddedAgain()
    {
        CameraDynamicMode mode = CreateMode(speed: 10f);
        player.transform.position = new(10f, 0f, 0f);
        // The player stays at x = 10 in the second round, so only adding the same mode instance
        // again can start the movement.
        for (int i = 0; i < 2; i++)
        {
            camera.transform.position = startPosition;
            manager.AddMode(mode);
            RunFrames(3.0);
            AssertPosition(startPosition + new Vector3(10f, 0f, 0f), 0.15f);
            manager.ClearMode();
        }
    }

    [Fact]
    public void MirroredModelStaysInView()
    {
        camera.transform.position = startPosition;
        player.AddComponent<BoxCollider>();
        // The negative scale mirrors the collider, yet the camera must end where it does for an
        // unmirrored player.
        player.transform.localScale = new(-2f, 1f, 1f);
        manager.AddMode(CreateMode(speed: 10f));
        player.transform.position = new(10f, 0f, 0f);
        RunFrames(3.0);
        AssertPosition(startPosition + new Vector3(10f, 0f, 0f), 0.15f);
    }

    /// <summary>
    /// The first row turns from the x axis to the z axis around up, which counts as negative. The
    /// second compares (0, 0, 1) with (0, 0, 2), so a difference in length alone must give 0.
    /// </summary>
    [Theory]
    [InlineData(1f, 0f, 0f, -90f)]
    [InlineData(0f, 1f, 1f, 0f)]
    public void AngleSignedReturnsRotationDirection(float x, float z, float extraZ, float angle) =>
        Assert.Equal(angle, CameraDynamicMode.AngleSigned(new(x, 0f, z), new(0f, 0f, 1f + extraZ), Vector3.up), 0.001f);

    void AssertPosition(Vector3 expected, float distance) =>
        Assert.True(
            Vector3.Distance(expected, CurrentView.position) <= distance,
            $"{CurrentView.position} is not near {expected}"
        );

    /// <summary>Creates a mode that follows the models horizontally and in depth, but never approaches them.</summary>
    CameraDynamicMode CreateMode(float speed) =>
        new(
            [player, null],
            startPosition,
            new(-10f, 0f, -10f),
            new(10f, 0f, 10f),
            Vector3.right,
            Vector3.forward,
            [speed, 1f, 1f, 0f, 1f, 0f, 0.2f, 0.2f]
        );
}
