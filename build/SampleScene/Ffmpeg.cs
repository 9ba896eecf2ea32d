using System.ComponentModel;
using System.Diagnostics;
using Engine.Platform;

namespace SampleScene;

/// <summary>Runs ffmpeg to compress sounds and videos. Files that cannot be created are missing in the sample.</summary>
static class Ffmpeg
{
    /// <param name="writeInput">Writes the standard input of ffmpeg.</param>
    public static bool Run(Action<Stream>? writeInput, params string[] options)
    {
        var startInfo = new ProcessStartInfo("ffmpeg", ["-v", "error", "-y", .. options]) { RedirectStandardInput = true };
        try
        {
            using Process process = Programs.Start(startInfo);
            writeInput?.Invoke(process.StandardInput.BaseStream);
            process.StandardInput.Close();
            process.WaitForExit();
            return process.ExitCode == 0;
        }
        catch (Exception e) when (e is Win32Exception or IOException)
        {
            Console.Error.WriteLine($"ffmpeg: {e.Message}");
            return false;
        }
    }

    public static bool Run(params string[] options) => Run(null, options);
}
