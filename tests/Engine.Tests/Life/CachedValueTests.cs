/*
 * Checks that a cached value keeps returning its old result while a newer one is read, and that a
 * much older result makes the getter wait. The semaphore decides when a read may finish, and the
 * clock moves only when the test sets it.
 */
using Engine;
using Tests;

namespace EngineTests.Life;

public class CachedValueTests
{
    [Fact]
    public void CachedValueIsReturnedDuringRefresh()
    {
        var clock = new Clock();
        using var readPermits = new SemaphoreSlim(1);
        int readCount = 0;
        var reading = new CachedValue<int>(
            () =>
            {
                readPermits.Wait();
                return ++readCount;
            },
            clock
        );
        Assert.Equal(1, reading.Value);
        clock.Seconds = 2;
        // No permit is left, so a getter that waited for the new read would hang here.
        Assert.Equal([1, 1], [reading.Value, reading.Value]);
        readPermits.Release();
        Waiting.Until(() => reading.Value == 2, () => { });

        // A value this old is not returned: the getter waits for a new one.
        clock.Seconds = 3600;
        // The permit must come first, because the getter below blocks this thread until the read
        // ends.
        readPermits.Release();
        Assert.Equal(3, reading.Value);
    }

    sealed class Clock : TimeProvider
    {
        public long Seconds;

        public override long TimestampFrequency => 1;

        public override long GetTimestamp() => Seconds;
    }
}
