namespace Modules.Tests.GameServer;

/// <summary>A clock that only advances when the test does, so that a busy computer causes no timeouts.</summary>
sealed class TestClock : TimeProvider
{
    readonly DateTimeOffset start = DateTimeOffset.UtcNow;
    TimeSpan elapsed;

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;

    public void Advance(double seconds) => elapsed += TimeSpan.FromSeconds(seconds);

    public override long GetTimestamp() => elapsed.Ticks;

    public override DateTimeOffset GetUtcNow() => start + elapsed;
}
