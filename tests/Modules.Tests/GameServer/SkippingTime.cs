namespace Modules.Tests.GameServer;

/// <summary>The real time, but tests can leave out the waiting.</summary>
sealed class SkippingTime : TimeProvider
{
    TimeSpan skipped;

    public void Skip(double seconds) => skipped += TimeSpan.FromSeconds(seconds);

    public override long GetTimestamp() => base.GetTimestamp() + (long)(skipped.TotalSeconds * TimestampFrequency);

    public override DateTimeOffset GetUtcNow() => base.GetUtcNow() + skipped;
}
