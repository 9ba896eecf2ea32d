namespace Modules.Tests.GameServer;

/// <summary>A clock that only advances when the test does, so that a busy computer causes no timeouts.</summary>
sealed class PlayTime : TimeProvider
{
    readonly DateTimeOffset start = DateTimeOffset.UtcNow;
    TimeSpan passed;

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;

    public void Skip(double seconds) => passed += TimeSpan.FromSeconds(seconds);

    public override long GetTimestamp() => passed.Ticks;

    public override DateTimeOffset GetUtcNow() => start + passed;
}
