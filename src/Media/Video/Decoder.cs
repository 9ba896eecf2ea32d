using System.ComponentModel;
using System.Diagnostics;
using System.Globalization;
using Engine.Platform;
using Microsoft.Win32.SafeHandles;

namespace Engine.Video;

/// <summary>
/// A run of ffmpeg, which reads one clip and nothing else and writes what it decodes to a pipe. When this side of the pipe is closed it
/// ends, also when the client has crashed.
/// </summary>
sealed class Decoder : IDisposable
{
    /// <summary>Films that name other files are not read, nor are other files opened.</summary>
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
    /// Has a clip begin at a moment. At its beginning nothing is said: the program would leave out the sound before the first picture.
    /// </summary>
    public static string[] From(double seconds) =>
        seconds > 0.0 ? ["-ss", seconds.ToString("0.######", CultureInfo.InvariantCulture)] : [];

    /// <summary>The first thing that the program complained about, once its output has ended.</summary>
    public string? Complaint
    {
        get
        {
            said.Task.Wait(1000);
            return disposed ? null : complaint;
        }
    }

    /// <summary>
    /// Starts the program; null when the clip has been destroyed, or when this machine does not have the program, which the log says once.
    /// </summary>
    /// <param name="before">Options for reading the clip.</param>
    public static Decoder? Start(string program, IEnumerable<string> before, SafeFileHandle file, IEnumerable<string> after)
    {
        bool isHeld = false;
        try
        {
            // Once it is closed its number may stand for another clip.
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
                Debug.LogError($"Videos cannot be shown: {e.Message}");
            return null;
        }
    }

    /// <summary>Ends the program, wherever it is.</summary>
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
            // It has ended by itself.
        }
        // Whoever still reads is told that it is closed; the process leaves this pipe open by itself.
        Output.Dispose();
        process.Dispose();
        file.DangerousRelease();
    }
}
