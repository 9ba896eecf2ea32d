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
    /// <summary>
    /// The options that limit the log to errors and prevent the program from opening other files to which the clip refers.
    /// </summary>
    static readonly string[] restrictionArguments =
    [
        "-v",
        "error",
        "-protocol_whitelist",
        "file",
        "-format_whitelist",
        "mov,mp4,m4a,3gp,3g2,mj2,matroska,webm",
    ];

    static int missingProgramCount;

    readonly Process process;
    readonly SafeFileHandle file;
    readonly TaskCompletionSource errorOutputEnd = new();
    volatile string? errorMessage;
    bool isDisposed;

    Decoder(Process process, SafeFileHandle file)
    {
        (this.process, this.file) = (process, file);
        process.ErrorDataReceived += (_, line) =>
        {
            if (line.Data is null)
                errorOutputEnd.TrySetResult();
            else if (line.Data != "")
                errorMessage ??= line.Data;
        };
        process.BeginErrorReadLine();
    }

    public Stream Output => process.StandardOutput.BaseStream;

    /// <summary>
    /// Returns the options to start at a position. There are none for the start of the clip, because ffmpeg would then omit the
    /// sound before the first frame.
    /// </summary>
    public static string[] GetSeekArguments(double seconds) =>
        seconds > 0.0 ? ["-ss", seconds.ToString("0.######", CultureInfo.InvariantCulture)] : [];

    /// <summary>Gets the first error message of the program, or null. Waits up to one second for the end of its output.</summary>
    public string? ErrorMessage
    {
        get
        {
            errorOutputEnd.Task.Wait(1000);
            return isDisposed ? null : errorMessage;
        }
    }

    /// <summary>
    /// Starts the program. Returns null if the clip was destroyed or the program is not installed; the latter is logged once.
    /// </summary>
    /// <param name="inputOptions">The options for reading the clip.</param>
    public static Decoder? Start(
        string program,
        IEnumerable<string> inputOptions,
        SafeFileHandle file,
        IEnumerable<string> outputOptions
    )
    {
        bool hasReference = false;
        try
        {
            // Keep the file open, because its descriptor could otherwise be reused for another clip.
            file.DangerousAddRef(ref hasReference);
        }
        catch (ObjectDisposedException)
        {
            return null;
        }
        string path = $"/proc/{Environment.ProcessId}/fd/{file.DangerousGetHandle()}";
        var startInfo = new ProcessStartInfo(program, [.. restrictionArguments, .. inputOptions, "-i", path, .. outputOptions])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
        };
        try
        {
            Process process = Programs.Start(startInfo);
            process.StandardInput.Close();
            return new(process, file);
        }
        catch (Win32Exception e)
        {
            file.DangerousRelease();
            if (Interlocked.Exchange(ref missingProgramCount, 1) == 0)
                Debug.LogError($"Cannot play videos: {e.Message}");
            return null;
        }
    }

    /// <summary>Terminates the decoder process and closes its pipe.</summary>
    public void Dispose()
    {
        if (Interlocked.Exchange(ref isDisposed, true))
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
