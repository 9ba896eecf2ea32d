using System.Diagnostics;

namespace Logging;

/// <summary>
/// Writes errors of the log itself to the console, for example a file that cannot be opened or a full disk. At most one error per
/// second is written.
/// </summary>
static class LogErrors
{
    static readonly Lock gate = new();
    static long lastReport;
    static int suppressedCount;

    public static void Report(string operation, Exception exception)
    {
        int suppressed;
        lock (gate)
        {
            if (lastReport != 0 && Stopwatch.GetElapsedTime(lastReport).TotalSeconds < 1)
            {
                suppressedCount++;
                return;
            }
            lastReport = Stopwatch.GetTimestamp();
            suppressed = suppressedCount;
            suppressedCount = 0;
        }
        string suffix = suppressed == 0 ? "" : $" (and {suppressed} more errors since the last message)";
        Console.Error.WriteLine($"log: {operation}: {exception.Message}{suffix}");
    }
}
