/*
 * Checks how CameraDynamicMode moves the camera when the models it watches move. A test places the
 * camera, adds a mode built by Mode to the inherited manager, moves the player and runs frames,
 * then compares Seen, the resulting view, with a goal. The goal is start shifted by the player's
 * movement, so a player at x = 10 leads to (10, 10, -20).
 */
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class DynamicModeTests : CameraTest
{
    readonly Vector3 start = new(0f, 10f, -20f);

    /// <summary>
    /// The camera begins far away from start, so a test that expects no movement would notice a
    /// jump to start or to the goal. Tests of the journey itself put the camera at start first.
    /// </summary>
    public DynamicModeTests() => camera.transform.position = new(500f, 10f, -20f);

    [Fact]
    public void TravelsFromWhereItIsWithACruisingSpeedBetween()
    {
        camera.transform.position = start;
        manager.AddMode(Mode(speed: 10f));
        Frame.Run(0.01);
        player.transform.position = new(10f, 0f, 0f);
        List<float> speeds = [];
        for (int i = 0; i < 300; i++)
        {
            Vector3 before = Seen.position;
            Frame.Run(0.01);
            // Distance per frame divided by the frame time gives units per second.
            speeds.Add(Vector3.Distance(before, Seen.position) / 0.01f);
        }
        // The distance is 10. The camera accelerates on the first fifth of it and slows down on the last fifth.
        AssertClose(start + new Vector3(10f, 0f, 0f), 0.15f);
        // With even acceleration the first 2 units would take 0.4 s and the 6 in the middle 0.6 s,
        // so frame 60 lies in the cruising part and frame 10 in the acceleration.
        Assert.Equal(10f, speeds[60], 0.1f);
        Assert.InRange(speeds[10], 2f, 5f);
        Assert.Equal(0f, speeds[^1]);
    }

    [Theory]
    [InlineData(-3f)]
    [InlineData(0f)]
    public void ASpeedThatLeadsNowhereLeavesTheCameraWhereItIs(float speed)
    {
        manager.AddMode(Mode(speed));
        player.transform.position = new(10f, 0f, 0f);
        Frames(0.5);
        AssertNear(new(500f, 10f, -20f), Seen.position);
    }

    [Fact]
    public void WithoutModelsItGoesOnToItsLastGoal()
    {
        camera.transform.position = start;
        manager.AddMode(Mode(speed: 10f));
        player.transform.position = new(10f, 0f, 0f);
        Frames(0.3);
        // After 0.3 s at a speed of at most 10 the camera is still on its way, so the goal must be
        // remembered without the player.
        Engine.Object.DestroyImmediate(player);
        Frames(3.0);
        AssertClose(start + new Vector3(10f, 0f, 0f), 0.15f);
    }

    [Fact]
    public void AddedAgainItLeadsTheCameraAsTheFirstTime()
    {
        CameraDynamicMode mode = Mode(speed: 10f);
        player.transform.position = new(10f, 0f, 0f);
        // The same mode object is used twice, so progress left over from the first journey would
        // spoil the second.
        for (int i = 0; i < 2; i++)
        {
            camera.transform.position = start;
            manager.AddMode(mode);
            Frames(3.0);
            AssertClose(start + new Vector3(10f, 0f, 0f), 0.15f);
            manager.ClearMode();
        }
    }

    [Fact]
    public void AMirroredModelIsKeptInViewToo()
    {
        camera.transform.position = start;
        player.AddComponent<BoxCollider>();
        // The negative scale would give the box a negative width if its sign were kept when the
        // bounds are calculated.
        player.transform.localScale = new(-2f, 1f, 1f);
        manager.AddMode(Mode(speed: 10f));
        player.transform.position = new(10f, 0f, 0f);
        Frames(3.0);
        AssertClose(start + new Vector3(10f, 0f, 0f), 0.15f);
    }

    /// <summary>
    /// From the x axis to the z axis the turn around up is -90. The second row compares parallel
    /// vectors of lengths 1 and 2, as length must not affect the angle.
    /// </summary>
    [Theory]
    [InlineData(1f, 0f, 0f, -90f)]
    [InlineData(0f, 1f, 1f, 0f)]
    public void AnglesHaveASign(float x, float z, float other, float angle) =>
        Assert.Equal(angle, CameraDynamicMode.AngleSigned(new(x, 0f, z), new(0f, 0f, 1f + other), Vector3.up), 0.001f);

    /// <summary>
    /// Compares with a radius instead of exactly, since the camera may come to rest slightly beside
    /// its goal.
    /// </summary>
    void AssertClose(Vector3 expected, float distance) =>
        Assert.True(Vector3.Distance(expected, Seen.position) <= distance, $"{Seen.position} is not near {expected}");

    /// <summary>Creates a mode that follows the models horizontally and in depth, but never approaches them.</summary>
    CameraDynamicMode Mode(float speed) =>
        new(
            [player, null],
            start,
            new(-10f, 0f, -10f),
            new(10f, 0f, 10f),
            Vector3.right,
            Vector3.forward,
            [speed, 1f, 1f, 0f, 1f, 0f, 0.2f, 0.2f]
        );
}
