namespace Engine.Rendering;

/// <summary>
/// Mesa's "llvmpipe" hands what it has compiled to other contexts through its files. Threads of its own write them, with so little claim to
/// the processor that it can take seconds.
/// </summary>
static class DriverFiles
{
    const string Threads = ":disk$";
    const int Pause = 40;

    static readonly Lock gate = new();
    static long seen;
    static bool areWritten = true;

    /// <summary>Is completed when all is written that has been compiled before the call.</summary>
    public static Task Written() =>
        Task.Run(static async () =>
        {
            do await Task.Delay(Pause);
            while (!AreWritten());
        });

    static bool AreWritten()
    {
        lock (gate)
        {
            // Many ask at the same time. None of them has compiled anything since the last look.
            long now = Environment.TickCount64;
            if (now - seen > Pause / 2)
                (areWritten, seen) = (!Directory.EnumerateDirectories("/proc/self/task").Any(IsWriting), now);
            return areWritten;
        }
    }

    static bool IsWriting(string thread)
    {
        try
        {
            string state = File.ReadAllText(thread + "/stat");
            return state.Contains(Threads, StringComparison.Ordinal) && !state.Contains(") S ", StringComparison.Ordinal);
        }
        catch (IOException)
        {
            // It has ended.
            return false;
        }
    }
}
