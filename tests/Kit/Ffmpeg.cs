using System.Diagnostics;

namespace Tests;

/// <summary>Creates audio and video files with ffmpeg.</summary>
public static class Ffmpeg
{
    /// <param name="arguments">The ffmpeg options for inputs, filters and codecs.</param>
    public static void CreateFile(string file, params string[] arguments)
    {
        using var process = Process.Start("ffmpeg", ["-nostdin", "-v", "error", "-y", .. arguments, file]);
        process.WaitForExit();
        Assert.Equal(0, process.ExitCode);
    }
}
