using System.Diagnostics;
using System.Reflection;
using System.Runtime.InteropServices;

namespace ClientTests;

/// <summary>A client process that uses the data directory of the tests.</summary>
sealed partial class ClientProcess : IDisposable
{
    /// <summary>
    /// The time in milliseconds after which the client counts as stuck. It is long enough for a busy computer.
    /// </summary>
    public const int Timeout = 240_000;

    const int TerminationSignal = 15;

    /// <summary>The directory of the client program.</summary>
    public static readonly string ProgramDirectory = typeof(ClientProcess)
        .Assembly.GetCustomAttributes<AssemblyMetadataAttribute>()
        .Single(data => data.Key == "Client")
        .Value!;

    readonly Process process;
    readonly Task<string> output;

    public ClientProcess(string? display, params string[] args)
        : this(ProgramDirectory, display, args) { }

    ClientProcess(string directory, string? display, string[] args)
    {
        var startInfo = new ProcessStartInfo(Path.Combine(directory, "Client"), args) { RedirectStandardError = true };
        startInfo.Environment["DISPLAY"] = display;
        // Otherwise, the client could use the desktop of the person who runs the tests.
        startInfo.Environment["SDL_VIDEO_DRIVER"] = "x11";
        process = Process.Start(startInfo)!;
        output = process.StandardError.ReadToEndAsync();
    }

    /// <summary>Starts the copy of the client in a directory, without a display.</summary>
    public static ClientProcess StartOffscreen(string directory, params string[] args) =>
        new(directory, null, ["--offscreen", .. args]);

    /// <summary>Sends the signal with which a desktop session ends its programs.</summary>
    public void Terminate() => kill(process.Id, TerminationSignal);

    public (int ExitCode, string Output) WaitForExit()
    {
        bool hasExited = process.WaitForExit(Timeout);
        if (!hasExited)
            process.Kill();
        Assert.True(hasExited, "The client did not exit:\n" + output.Result);
        return (process.ExitCode, output.Result);
    }

    public void Dispose()
    {
        if (!process.HasExited)
            process.Kill();
        process.Dispose();
    }

    [LibraryImport("libc")]
    private static partial int kill(int process, int signal);
}
