using System.Diagnostics;
using Modules.Chrono;
using Modules.Dido;

namespace Modules.Tests.Dido;

/// <summary>
/// Drives an event loop until something has happened, and fails when it does not. The patience is for machines that have much
/// else to do.
/// </summary>
static class LoopDriver
{
    /// <summary>The same for scripts, with a loop of their own.</summary>
    public const string Script = """
        import time
        from dido import asio
        ioc = asio.IOContext()
        def until(happened):
            end = time.monotonic() + 60
            while not happened():
                assert time.monotonic() < end, 'it did not happen in time'
                ioc.restart()
                ioc.run_one_for(50)


        """;

    public static void RunUntil(this IOContext loop, Func<bool> happened)
    {
        long start = Stopwatch.GetTimestamp();
        while (!happened())
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "It did not happen in time.");
            loop.Restart();
            loop.RunOneFor(Duration.FromMilliseconds(100));
        }
    }
}
