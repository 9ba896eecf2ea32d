using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class TimeTests : EngineTest
{
    public override void Dispose()
    {
        Time.timeScale = 1f;
        base.Dispose();
    }

    [Fact]
    public void GameTimeFollowsItsScaleAndDoesNotJump()
    {
        double game = Time.time,
            clock = Time.unscaledTime;
        Time.timeScale = 0.5f;
        Frame.Run(0.1);
        Assert.Equal((0.05f, 0.1f), (Time.deltaTime, Time.unscaledDeltaTime));
        Time.timeScale = 0f;
        Frame.Run(0.1);
        Time.timeScale = 1f;
        Frame.Run(60.0);
        Assert.Equal(0.05 + 1.0 / 3.0, Time.time - game, 1e-6);
        Assert.Equal(60.2, Time.unscaledTime - clock, 1e-6);
    }

    [Fact]
    public void APauseTakesNoTimeButOnTheWall()
    {
        double wall = Time.realtimeSinceStartup,
            paused = Time.pausedTime;
        Frame.Run();
        Frame.Pause(true);
        Thread.Sleep(50);
        Frame.Pause(false);
        Frame.Run();
        Assert.InRange(Time.pausedTime - paused, 0.05, Time.realtimeSinceStartup - wall);
        Assert.InRange(Time.unscaledDeltaTime, 0.0, Time.realtimeSinceStartup - wall - (Time.pausedTime - paused));
    }

    [Fact]
    public void FixedStepsFollowGameTimeWhateverTheFrames()
    {
        while (Time.NextFixedStep()) { }
        Witness witness = new SceneObject("o").AddComponent<Witness>();
        for (int i = 0; i < 7; i++)
            Frame.Run(0.07);
        Assert.InRange(witness.calls.Count(call => call == "fixed"), 24, 25);
    }
}
