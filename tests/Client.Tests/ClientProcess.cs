using System.Diagnostics;
using System.Reflection;
using System.Runtime.InteropServices;

namespace ClientTests;

/// <summary>The client as a person starts it, with a data folder of its own.</summary>
sealed partial class ClientProcess : IDisposable
{
    const int Terminating = 15;

    /// <summary>The folder of the program.</summary>
    public static readonly string Folder = typeof(ClientProcess)
        .Assembly.GetCustomAttributes<AssemblyMetadataAttribute>()
        .Single(data => data.Key == "Client")
        .Value!;

    readonly Process process;
    readonly Task<string> output;

    public ClientProcess(string? display, params string[] args)
    {
        var start = new ProcessStartInfo(Path.Combine(Folder, "Client"), args) { RedirectStandardError = true };
        start.Environment["DISPLAY"] = display;
        start.Environment.Remove("WAYLAND_DISPLAY");
        process = Process.Start(start)!;
        output = process.StandardError.ReadToEndAsync();
    }

    /// <summary>Asks the client to end, as a closing session does.</summary>
    public void Terminate() => kill(process.Id, Terminating);

    public (int ExitCode, string Output) WaitForEnd()
    {
        Assert.True(process.WaitForExit(60_000), "the client did not end");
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
