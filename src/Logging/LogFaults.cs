using System.Diagnostics;

namespace Logging;

/// <summary>
/// Writes errors of the log itself to the console, for example a file that cannot be opened or a full disk. At most one error per
/// second is written.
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
        string more = kept == 0 ? "" : $" (and {kept} more errors since the last message)";
        Console.Error.WriteLine($"log: {what}: {fault.Message}{more}");
    }
}
