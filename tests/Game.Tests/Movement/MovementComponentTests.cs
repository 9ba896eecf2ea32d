/*
 * Feeds flat lists of movement records to two movement components, runs frames of a chosen length
 * and checks where the units are and which way they face. A combat record has five values: two
 * codes and a position. A sandbox record has eight, with a direction after the position. Records
 * are played one after the other, 33 milliseconds each unless dataDeltaTime is changed, so
 * expected positions follow from the time that the frames add up to.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Movement;

public sealed class MovementComponentTests : EngineTest
{
    /// <summary>
    /// Walk and Stop are values for the first place of a record, Update and Break for the second.
    /// Stop and Update are both 2, so only the place tells them apart.
    /// </summary>
    const float Walk = 1,
        Stop = 2,
        Update = 2,
        Break = 3;

    static CombatMovementComponent CreateUnit()
    {
        CombatMovementComponent unit = new SceneObject("Unit").AddComponent<CombatMovementComponent>();
        // Gives the component its first frame without letting time pass, so that later frame times
        // count from zero.
        Frame.Run(0.0);
        return unit;
    }

    static void RunFrames(int frames, double seconds)
    {
        for (int i = 0; i < frames; i++)
            Frame.Run(seconds);
    }

    /// <summary>
    /// Each case lasts 0.6 seconds in total, far more than the 99 milliseconds that three records
    /// need.
    /// </summary>
    [Theory]
    [InlineData(60, 0.010)]
    [InlineData(600, 0.001)]
    [InlineData(3000, 0.0002)] // more frames than milliseconds per second
    [InlineData(1, 0.6)]
    public void UnitReachesPointsOnTimeAtAnyFrameRate(int frames, double seconds)
    {
        CombatMovementComponent unit = CreateUnit();
        // A unit that waits at a point continues afterwards.
        unit.AddMovementInfo([Walk, Update, 1, 0, 0, Walk, Update, 1, 0, 0, Walk, Update, 3, 0, 0]);
        RunFrames(frames, seconds);
        AssertNear(new(3f, 0f, 0f), unit.transform.position);
        // The unit starts from its current position.
        unit.AddMovementInfo([Walk, Update, 3, 0, 33]);
        Frame.Run(0.011);
        // The record covers 33 units in 33 milliseconds, so 11 milliseconds lead to about z = 11.
        Assert.InRange(unit.transform.position.z, 10.9f, 11.1f);
    }

    [Fact]
    public void UnitFacesMovementDirectionBelowRotatedParent()
    {
        var parent = new SceneObject("parent");
        parent.transform.localScale = new(-2f, 1f, 3f);
        parent.transform.eulerAngles = new(0f, 30f, 0f);
        CombatMovementComponent unit = CreateUnit();
        unit.transform.SetParent(parent.transform);
        unit.isWalkForward = true;
        for (int i = 1; i <= 30; i++)
            unit.AddMovementInfo([Walk, Update, i, 0, 0]);
        // The 30 records take 0.99 seconds and the frames 1.5, so the direction is checked after
        // the last point is reached.
        RunFrames(300, 0.005);
        AssertNear(Vector3.right, unit.transform.forward);
    }

    [Fact]
    public void BreakPointMovesUnitImmediately()
    {
        CombatMovementComponent unit = CreateUnit();
        unit.AddMovementInfo([Walk, Update, 1, 0, 0, Walk, Update, 2, 0, 0, Walk, Break, 5, 0, 0]);
        // No frame has run since the call: the break record takes effect inside AddMovementInfo
        // and discards the two points queued before it.
        Assert.Equal(new(5f, 0f, 0f), unit.transform.position);
        RunFrames(10, 0.033);
        Assert.Equal(new(5f, 0f, 0f), unit.transform.position);

        // The first record is valid, but the fraction in the second one rejects the whole list.
        // The unchanged position at the end shows that nothing of it was queued.
        Assert.Throws<FormatException>(() => unit.AddMovementInfo([Walk, Update, 1, 0, 0, 1.5f, Update, 1, 0, 0]));
        Assert.Throws<ArgumentException>(() => unit.AddMovementInfo([Stop, Update, 1]));
        unit.AddMovementInfo([]);
        RunFrames(10, 0.033);
        Assert.Equal(new(5f, 0f, 0f), unit.transform.position);
    }

    [Fact]
    public void UnitAcceptsAnyTimeStep()
    {
        // Commands also apply to a new unit before its first frame.
        CombatMovementComponent unit = new SceneObject("Unit").AddComponent<CombatMovementComponent>();
        (unit.dataDeltaTime, unit.turnAroundTime) = (0, 0);
        unit.SetDirection(new(1f, 0f, 0f), false);
        unit.AddMovementInfo([Walk, Update, 1, 0, 0]);
        SandboxMovementComponent other = new SceneObject("Other").AddComponent<SandboxMovementComponent>();
        other.dataDeltaTime = -5;
        other.AddMovementInfo([1, 0, 7, 0, 0, 0, 0, 1]);
        RunFrames(3, 0.1);
        AssertNear(new(1f, 0f, 0f), unit.transform.position);
        AssertNear(new(1f, 0f, 0f), unit.transform.forward);
        AssertNear(new(7f, 0f, 0f), other.transform.position);

        // An unfinished rotation does not continue when the unit is reactivated.
        unit.turnAroundTime = 200;
        unit.SetDirection(new(0f, 0f, -1f), false);
        Frame.Run(0.1);
        unit.sceneObject.SetActive(false);
        // Deactivation completes the turn at once, although only 100 of its 200 milliseconds have
        // passed.
        AssertNear(new(0f, 0f, -1f), unit.transform.forward);
        unit.transform.forward = new(1f, 0f, 0f);
        unit.sceneObject.SetActive(true);
        Frame.Run(0.1);
        AssertNear(new(1f, 0f, 0f), unit.transform.forward);
    }

    [Fact]
    public void SandboxUnitTurnsWhileMoving()
    {
        SandboxMovementComponent unit = new SceneObject("Unit").AddComponent<SandboxMovementComponent>();
        Frame.Run(0.0);
        unit.AddMovementInfo([1, 0, 33, 0, 0, 1, 0, 0, 3, 0, 50, 0, 0, 0, 0, 1, 1, 0, 50, 0, 33, 0, 0, 1]);
        Frame.Run(0.0165);
        // After half of the 33 milliseconds the unit is halfway to x = 33 and has turned halfway
        // from z to x.
        AssertNear(new(16.5f, 0f, 0f), unit.transform.position);
        AssertNear(new Vector3(1f, 0f, 1f).normalized, unit.transform.forward);
        // The unit jumps to the second point.
        RunFrames(2, 0.0166);
        // The time is now 49.7 milliseconds. The x value is exactly 50 even if the third record
        // has begun, because that one changes only z.
        Assert.Equal(50f, unit.transform.position.x);
        RunFrames(5, 0.033);
        AssertNear(new(50f, 0f, 33f), unit.transform.position);
        unit.Clear();
        Assert.Equal(33, unit.dataDeltaTime);
    }
}
