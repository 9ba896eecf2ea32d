using System.Diagnostics;

namespace Tests;

public static class Waiting
{
    /// <summary>Does the same again and again until something has happened that other threads are at work on.</summary>
    public static void Until(Func<bool> happened, Action meanwhile)
    {
        for (long start = Stopwatch.GetTimestamp(); !happened(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "nothing happened for 60 s");
            meanwhile();
        }
    }
}
