using Ambrix;
using Engine;

namespace GameTests;

public sealed class LogicConfigTests : IDisposable
{
    readonly List<(uint Frame, uint Unscaled, uint Now)> ticks = [];

    public LogicConfigTests()
    {
        MainThread.Claim();
        LogicConfig.LogicTick = (frame, unscaled, now) => ticks.Add((frame, unscaled, now));
    }

    public void Dispose()
    {
        LogicConfig.LogicTick = null;
        Time.timeScale = 1f;
    }

    [Fact]
    public void LogicTimeExcludesPauses()
    {
        RunTick(0.25);
        Time.timeScale = 0.5f;
        RunTick(0.25);
        Assert.Equal((125u, 250u, 250u), (ticks[1].Frame, ticks[1].Unscaled, ticks[1].Now - ticks[0].Now));

        // If two pauses start without a frame between them, the second start counts. The paused time ends with the next frame.
        LogicConfig.OnPause(true);
        LogicConfig.OnPause(true);
        LogicConfig.OnPause(false);
        RunTick(5);
        Assert.Equal(ticks[1].Now, ticks[2].Now);
        LogicConfig.OnPause(true);
        RunTick(2);
        RunTick(0.25);
        Assert.Equal(ticks[1].Now + 250, ticks[4].Now);
    }

    [Fact]
    public void LogicTimeStaysPreciseAfterDays()
    {
        RunTick(10 * 24 * 3600.0);
        RunTick(0.002);
        Assert.InRange(ticks[1].Now - ticks[0].Now, 1u, 3u);
    }

    [Fact]
    public void FrameTimesBelowOneMillisecondAddUp()
    {
        for (int i = 0; i < 1000; i++)
            RunTick(0.0007);
        Assert.InRange(ticks.Sum(tick => tick.Frame), 699, 701);
        Assert.InRange(ticks.Sum(tick => tick.Unscaled), 699, 701);
    }

    static void RunTick(double seconds)
    {
        Frame.Run(seconds);
        LogicConfig.OnUpdate();
    }
}
