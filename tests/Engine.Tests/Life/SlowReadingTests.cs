/*
 * Checks that asking again for a slowly read figure returns the old one while a new read is
 * blocked, and that only a very old figure makes the caller wait. Each read uses up one permit, so
 * the test controls when it ends.
 */
using Engine;
using Tests;

namespace EngineTests.Life;

public class SlowReadingTests
{
    [Fact]
    public void WhoAsksAgainDoesNotWait()
    {
        var clock = new Clock();
        using var mayRead = new SemaphoreSlim(1);
        int reads = 0;
        var figure = new SlowReading<int>(
            () =>
            {
                mayRead.Wait();
                return ++reads;
            },
            clock
        );
        Assert.Equal(1, figure.Value);
        clock.Seconds = 2;
        // Both calls must return 1 although the read cannot finish yet.
        Assert.Equal([1, 1], [figure.Value, figure.Value]);
        mayRead.Release();
        Waiting.Until(() => figure.Value == 2, () => { });

        // A value this old is not returned: the getter waits for a new one.
        clock.Seconds = 3600;
        mayRead.Release();
        Assert.Equal(3, figure.Value);
    }

    sealed class Clock : TimeProvider
    {
        public long Seconds;

        public override long TimestampFrequency => 1;

        public override long GetTimestamp() => Seconds;
    }
}
