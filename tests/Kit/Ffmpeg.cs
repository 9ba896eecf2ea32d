using System.Diagnostics;

namespace Tests;

/// <summary>Makes sounds and films.</summary>
public static class Ffmpeg
{
    /// <param name="arguments">What to make, from which sources and in which form.</param>
    public static void Make(string file, params string[] arguments)
    {
        using var process = Process.Start("ffmpeg", ["-nostdin", "-v", "error", "-y", .. arguments, file]);
        process.WaitForExit();
        Assert.Equal(0, process.ExitCode);
    }
}
