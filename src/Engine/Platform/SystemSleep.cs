using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>Notices afterwards that the machine was asleep. The clocks of the game stood still meanwhile.</summary>
public static partial class SystemSleep
{
    const int Monotonic = 1;
    const int SinceBoot = 7;

    static long asleep = SecondsAsleep();

    /// <summary>True when the machine has slept since the last call.</summary>
    public static bool HasPassed()
    {
        long before = asleep;
        asleep = SecondsAsleep();
        return asleep > before + 1;
    }

    // Of the two clocks only one goes on while the machine sleeps.
    static long SecondsAsleep()
    {
        clock_gettime(SinceBoot, out TimeSpec sinceBoot);
        clock_gettime(Monotonic, out TimeSpec awake);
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
