using System.Diagnostics;

namespace Logging;

/// <summary>
/// Tells the console what the log itself cannot: a file that does not open, a full disk. A fault that comes with every
/// record is told once a second.
/// </summary>
static class LogFaults
{
    static readonly Lock gate = new();
    static long last;
    static int untold;

    public static void Report(string what, Exception fault)
    {
        int kept;
        lock (gate)
        {
            if (last != 0 && Stopwatch.GetElapsedTime(last).TotalSeconds < 1)
            {
                untold++;
                return;
            }
            last = Stopwatch.GetTimestamp();
            kept = untold;
            untold = 0;
        }
        string more = kept == 0 ? "" : $" (and {kept} more faults since the last one told)";
        Console.Error.WriteLine($"log: {what}: {fault.Message}{more}");
    }
}
