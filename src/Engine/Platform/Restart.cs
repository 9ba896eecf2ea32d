using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// Starts the program anew. The new one takes over the process of the old one, and the system closes the old one's files in that
/// moment: neither has to wait for the other, and whoever has started the client, such as a terminal, still has it.
/// </summary>
public static unsafe partial class Restart
{
    public static bool IsAsked { get; private set; }

    /// <summary>The program ends after this frame, and begins again with the same command line.</summary>
    public static void Ask()
    {
        IsAsked = true;
        Application.Quit();
    }

    /// <summary>Somebody wants it to end for good.</summary>
    public static void Cancel() => IsAsked = false;

    /// <summary>The last thing that the program does. Returns only when it cannot be started, and then says why.</summary>
    public static string Run()
    {
        byte[] commandLine = File.ReadAllBytes("/proc/self/cmdline");
        fixed (byte* texts = commandLine)
        {
            var arguments = new byte*[commandLine.Count((byte)0) + 1];
            int next = 0;
            for (int i = 0; i < arguments.Length - 1; i++)
            {
                arguments[i] = texts + next;
                next += commandLine.AsSpan(next).IndexOf((byte)0) + 1;
            }
            fixed (byte** all = arguments)
                execv(Environment.ProcessPath!, all);
        }
        return Marshal.GetLastPInvokeErrorMessage();
    }

    [LibraryImport("libc", SetLastError = true, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int execv(string program, byte** arguments);
}
