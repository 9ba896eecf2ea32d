using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>Detects that the computer was asleep. The clocks of the game stop during that time.</summary>
public static partial class SystemSleep
{
    const int MonotonicClock = 1;
    const int BootTimeClock = 7;

    static long sleepSeconds = GetSleepSeconds();

    /// <summary>Returns whether the computer has slept for more than about a second since the last call.</summary>
    public static bool HasOccurred()
    {
        long previous = sleepSeconds;
        sleepSeconds = GetSleepSeconds();
        return sleepSeconds > previous + 1;
    }

    // Returns the total sleep time since the computer was started, which is the difference between a clock that continues during
    // sleep and one that stops.
    static long GetSleepSeconds()
    {
        clock_gettime(BootTimeClock, out TimeSpec sinceBoot);
        clock_gettime(MonotonicClock, out TimeSpec awake);
        return sinceBoot.Seconds - awake.Seconds;
    }

    struct TimeSpec
    {
        public nint Seconds;
        public nint Nanoseconds;
    }

    [LibraryImport("libc")]
    private static partial int clock_gettime(int clock, out TimeSpec time);
}
