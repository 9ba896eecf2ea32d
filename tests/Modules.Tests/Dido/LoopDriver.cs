using System.Diagnostics;
using Modules.Chrono;
using Modules.Dido;

namespace Modules.Tests.Dido;

/// <summary>Runs an event loop until a condition is met. Fails after 60 seconds, which is enough for a busy computer.</summary>
static class LoopDriver
{
    /// <summary>
    /// A script that creates the event loop "ioc" and defines the function "until", which runs the loop until a condition is met.
    /// </summary>
    public const string Script = """
        import time
        from dido import asio
        ioc = asio.IOContext()
        def until(condition):
            end = time.monotonic() + 60
            while not condition():
                assert time.monotonic() < end, 'The condition was not met in time.'
                ioc.restart()
                ioc.run_one_for(50)


        """;

    public static void RunUntil(this IOContext loop, Func<bool> condition)
    {
        long start = Stopwatch.GetTimestamp();
        while (!condition())
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "The condition was not met within 60 s.");
            loop.Restart();
            loop.RunOneFor(Duration.FromMilliseconds(100));
        }
    }
}
