namespace Engine.Rendering;

/// <summary>
/// Waits for the shader cache of Mesa's llvmpipe driver. The driver shares compiled shaders between contexts through files, which
/// its threads write with such a low priority that it can take seconds.
/// </summary>
static class DriverFiles
{
    const string Threads = ":disk$";
    const int Pause = 40;

    static readonly Lock gate = new();
    static long seen;
    static bool areWritten = true;

    /// <summary>Returns a task that completes when the driver has written everything that was compiled before the call.</summary>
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
            // Many tasks check at the same time, so reuse a recent result. None of them has compiled anything since.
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
            // The thread has ended.
            return false;
        }
    }
}
