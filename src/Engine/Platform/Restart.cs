using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// Restarts the program within the same process. The system closes the files of the old program when the new one replaces it, so
/// neither has to wait for the other. Programs that started the client, such as a terminal, remain connected to it.
/// </summary>
public static unsafe partial class Restart
{
    public static bool IsRequested { get; private set; }

    /// <summary>Ends the program after this frame and starts it again with the same command line.</summary>
    public static void Request()
    {
        IsRequested = true;
        Application.Quit();
    }

    /// <summary>Cancels a requested restart, so that the program only ends.</summary>
    public static void Cancel() => IsRequested = false;

    /// <summary>Replaces the running program with a new instance. Only returns if that fails, with an error message.</summary>
    public static string Run()
    {
        byte[] commandLine = File.ReadAllBytes("/proc/self/cmdline");
        fixed (byte* firstArgument = commandLine)
        {
            var arguments = new byte*[commandLine.Count((byte)0) + 1];
            int offset = 0;
            for (int i = 0; i < arguments.Length - 1; i++)
            {
                arguments[i] = firstArgument + offset;
                offset += commandLine.AsSpan(offset).IndexOf((byte)0) + 1;
            }
            fixed (byte** argumentPointers = arguments)
                execv(Environment.ProcessPath!, argumentPointers);
        }
        return Marshal.GetLastPInvokeErrorMessage();
    }

    [LibraryImport("libc", SetLastError = true, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int execv(string program, byte** arguments);
}
