/*
 * Checks how frame lengths become scaled game time, unscaled time, paused time and fixed steps.
 * The clocks are static and keep running from test to test, so the tests compare differences from
 * values taken at their start.
 */
using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class TimeTests : EngineTest
{
    public override void Dispose()
    {
        // The scale is static, so a changed value would slow down or stop later tests.
        Time.timeScale = 1f;
        base.Dispose();
    }

    [Fact]
    public void GameTimeIsScaledAndLimitsLongFrames()
    {
        double initialTime = Time.time,
            initialUnscaledTime = Time.unscaledTime;
        Time.timeScale = 0.5f;
        Frame.Run(0.1);
        Assert.Equal((0.05f, 0.1f), (Time.deltaTime, Time.unscaledDeltaTime));
        Time.timeScale = 0f;
        Frame.Run(0.1);
        Time.timeScale = 1f;
        Frame.Run(60.0);
        // The three frames add 0.1 × 0.5 = 0.05, then 0 at scale 0, then 1/3 for the 60 s frame,
        // which is cut to that limit. Unscaled time has no limit: 0.1 + 0.1 + 60 = 60.2.
        Assert.Equal(0.05 + 1.0 / 3.0, Time.time - initialTime, 1e-6);
        Assert.Equal(60.2, Time.unscaledTime - initialUnscaledTime, 1e-6);
    }

    [Fact]
    public void PauseDoesNotCountAsFrameTime()
    {
        double startTime = Time.realtimeSinceStartup,
            initialPausedTime = Time.pausedTime;
        Frame.Run();
        Frame.Pause(true);
        Thread.Sleep(50);
        Frame.Pause(false);
        Frame.Run();
        Assert.InRange(Time.pausedTime - initialPausedTime, 0.05, Time.realtimeSinceStartup - startTime);
        Assert.InRange(
            Time.unscaledDeltaTime,
            0.0,
            Time.realtimeSinceStartup - startTime - (Time.pausedTime - initialPausedTime)
        );
    }

    [Fact]
    public void FixedUpdatesFollowGameTimeAtAnyFrameRate()
    {
        // Leaves less than one fixed step pending.
        while (Time.TryAdvanceFixedStep()) { }
        CallbackRecorder recorder = new SceneObject("o").AddComponent<CallbackRecorder>();
        for (int i = 0; i < 7; i++)
            Frame.Run(0.07);
        // Seven frames make 0.49 s, or 24.5 steps of 0.02 s. The remainder pending at the start
        // decides between 24 and 25.
        Assert.InRange(recorder.calls.Count(call => call == "fixed"), 24, 25);
    }
}
