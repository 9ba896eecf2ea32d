using System.ComponentModel;
using System.Diagnostics;
using System.Globalization;
using Engine.Platform;
using Microsoft.Win32.SafeHandles;

namespace Engine.Video;

/// <summary>
/// Runs ffmpeg or ffprobe, which reads a single clip and writes the decoded data to a pipe. The process ends when the client
/// closes the pipe or crashes.
/// </summary>
sealed class Decoder : IDisposable
{
    /// <summary>Prevents the program from opening any other file that the clip refers to.</summary>
    static readonly string[] onlyThisFile =
    [
        "-v",
        "error",
        "-protocol_whitelist",
        "file",
        "-format_whitelist",
        "mov,mp4,m4a,3gp,3g2,mj2,matroska,webm",
    ];

    static int missing;

    readonly Process process;
    readonly SafeFileHandle file;
    readonly TaskCompletionSource said = new();
    volatile string? complaint;
    bool disposed;

    Decoder(Process process, SafeFileHandle file)
    {
        (this.process, this.file) = (process, file);
        process.ErrorDataReceived += (_, line) =>
        {
            if (line.Data is null)
                said.TrySetResult();
            else if (line.Data != "")
                complaint ??= line.Data;
        };
        process.BeginErrorReadLine();
    }

    public Stream Output => process.StandardOutput.BaseStream;

    /// <summary>
    /// Returns the options to start at a position. There are none for the start of the clip, because ffmpeg would then omit the
    /// sound before the first frame.
    /// </summary>
    public static string[] From(double seconds) =>
        seconds > 0.0 ? ["-ss", seconds.ToString("0.######", CultureInfo.InvariantCulture)] : [];

    /// <summary>Gets the first error message of the program, or null. Waits up to one second for the end of its output.</summary>
    public string? Complaint
    {
        get
        {
            said.Task.Wait(1000);
            return disposed ? null : complaint;
        }
    }

    /// <summary>
    /// Starts the program. Returns null if the clip was destroyed or the program is not installed; the latter is logged once.
    /// </summary>
    /// <param name="before">The options for reading the clip.</param>
    public static Decoder? Start(string program, IEnumerable<string> before, SafeFileHandle file, IEnumerable<string> after)
    {
        bool isHeld = false;
        try
        {
            // Keep the file open, because its descriptor could otherwise be reused for another clip.
            file.DangerousAddRef(ref isHeld);
        }
        catch (ObjectDisposedException)
        {
            return null;
        }
        string path = $"/proc/{Environment.ProcessId}/fd/{file.DangerousGetHandle()}";
        var start = new ProcessStartInfo(program, [.. onlyThisFile, .. before, "-i", path, .. after])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
        };
        try
        {
            Process process = Programs.Start(start);
            process.StandardInput.Close();
            return new(process, file);
        }
        catch (Win32Exception e)
        {
            file.DangerousRelease();
            if (Interlocked.Exchange(ref missing, 1) == 0)
                Debug.LogError($"Cannot play videos: {e.Message}");
            return null;
        }
    }

    /// <summary>Ends the program.</summary>
    public void Dispose()
    {
        if (Interlocked.Exchange(ref disposed, true))
            return;
        try
        {
            process.Kill();
        }
        catch (InvalidOperationException)
        {
            // The process has already ended.
        }
        // Close the pipe explicitly, because disposing the process does not. A thread that is still reading then gets an
        // exception.
        Output.Dispose();
        process.Dispose();
        file.DangerousRelease();
    }
}
