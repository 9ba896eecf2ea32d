namespace Modules.Tests.GameServer;

/// <summary>A clock that only the test moves, so that a busy machine lets no time-out happen.</summary>
sealed class PlayTime : TimeProvider
{
    readonly DateTimeOffset start = DateTimeOffset.UtcNow;
    TimeSpan passed;

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;

    public void Skip(double seconds) => passed += TimeSpan.FromSeconds(seconds);

    public override long GetTimestamp() => passed.Ticks;

    public override DateTimeOffset GetUtcNow() => start + passed;
}
