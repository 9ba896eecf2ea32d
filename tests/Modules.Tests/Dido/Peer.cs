using System.Diagnostics;
using System.Globalization;
using Modules.Dido;

namespace Modules.Tests.Dido;

/// <summary>A separate process at the other end of a connection.</summary>
sealed class Peer : IDisposable
{
    readonly Process process;
    readonly Task<string> errorOutput;

    public Peer(string program, params string[] arguments)
    {
        var startInfo = new ProcessStartInfo(program, arguments)
        {
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            RedirectStandardInput = true,
        };
        process = Process.Start(startInfo)!;
        errorOutput = process.StandardError.ReadToEndAsync();
    }

    public StreamWriter Input => process.StandardInput;

    /// <summary>Reads the next line of the output as a number, such as the port of a server.</summary>
    public int ReadNumber() => int.Parse(ReadLine(), CultureInfo.InvariantCulture);

    public string ReadLine() => process.StandardOutput.ReadLine() ?? throw new EndOfStreamException(errorOutput.Result);

    /// <summary>Runs the loop until the process has exited, and returns its output.</summary>
    public string WaitForExit(IOContext loop)
    {
        var output = process.StandardOutput.ReadToEndAsync();
        loop.RunUntil(() => output.IsCompleted && errorOutput.IsCompleted);
        process.WaitForExit();
        return output.Result + errorOutput.Result;
    }

    public static string Run(IOContext loop, string program, params string[] arguments)
    {
        using var peer = new Peer(program, arguments);
        return peer.WaitForExit(loop);
    }

    public void Dispose()
    {
        if (!process.HasExited)
            process.Kill();
        process.Dispose();
    }
}
