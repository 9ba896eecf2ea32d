namespace Engine.Rendering;

/// <summary>
/// Waits for the shader cache of Mesa's llvmpipe driver. The driver shares compiled shaders between contexts through files, which
/// its threads write with such a low priority that it can take seconds.
/// </summary>
static class DriverShaderCache
{
    const string DiskThreadName = ":disk$";
    const int CheckInterval = 40;

    static readonly Lock gate = new();
    static long lastCheck;
    static bool isIdle = true;

    /// <summary>Returns a task that completes when the driver has written everything that was compiled before the call.</summary>
    public static Task WhenWritten() =>
        Task.Run(static async () =>
        {
            do await Task.Delay(CheckInterval);
            while (!CheckIsIdle());
        });

    static bool CheckIsIdle()
    {
        lock (gate)
        {
            // Many tasks check at the same time, so reuse a recent result. None of them has compiled anything since.
            long now = Environment.TickCount64;
            if (now - lastCheck > CheckInterval / 2)
                (isIdle, lastCheck) = (!Directory.EnumerateDirectories("/proc/self/task").Any(IsWriting), now);
            return isIdle;
        }
    }

    static bool IsWriting(string thread)
    {
        try
        {
            string state = File.ReadAllText(thread + "/stat");
            return state.Contains(DiskThreadName, StringComparison.Ordinal) && !state.Contains(") S ", StringComparison.Ordinal);
        }
        catch (IOException)
        {
            // The thread has ended.
            return false;
        }
    }
}
