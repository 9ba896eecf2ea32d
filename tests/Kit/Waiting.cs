using System.Diagnostics;

namespace Tests;

public static class Waiting
{
    /// <summary>Repeats an action until a condition is met that depends on other threads. Fails after 60 seconds.</summary>
    public static void Until(Func<bool> condition, Action action)
    {
        for (long start = Stopwatch.GetTimestamp(); !condition(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "The condition was not met within 60 s.");
            action();
        }
    }
}
