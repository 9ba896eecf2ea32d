using System.Diagnostics;
using Modules.Chrono;
using Modules.Dido;

namespace Modules.Tests.Dido;

/// <summary>Drives an event loop until something has happened, and fails when it does not in time.</summary>
static class LoopDriver
{
    public static void RunUntil(this IOContext loop, Func<bool> happened, int seconds = 10)
    {
        long start = Stopwatch.GetTimestamp();
        while (!happened())
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < seconds, "It did not happen in time.");
            loop.Restart();
            loop.RunOneFor(Duration.FromMilliseconds(100));
        }
    }
}
