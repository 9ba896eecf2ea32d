using System.Runtime.InteropServices;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>
/// The signals by which .NET notices that something is null or that a number is divided by 0, and then goes on. The first one that somebody
/// else handles ends the client, or holds it for ever.
/// </summary>
public static unsafe partial class RuntimeSignals
{
    /// <summary>SIGILL, SIGBUS, SIGFPE and SIGSEGV.</summary>
    static readonly int[] all = [4, 7, 8, 11];

    /// <summary>More than the system needs for what it knows of a handler.</summary>
    const int HandlerSize = 1024;

    public static bool Include(int signal) => all.Contains(signal);

    /// <summary>
    /// Switches the interpreter's module "faulthandler" on, but not for these. A script that does so again only says where it is to write.
    /// </summary>
    internal static void KeepFrom(PyObject faulthandler, int file)
    {
        byte* handlers = stackalloc byte[all.Length * HandlerSize];
        for (int i = 0; i < all.Length; i++)
            Check(sigaction(all[i], null, handlers + i * HandlerSize));
        faulthandler.CallMethod("enable", file);
        for (int i = 0; i < all.Length; i++)
            Check(sigaction(all[i], handlers + i * HandlerSize, null));
    }

    static void Check(int result)
    {
        if (result != 0)
            throw new InvalidOperationException($"sigaction: {Marshal.GetLastPInvokeErrorMessage()}");
    }

    [LibraryImport("libc", SetLastError = true)]
    private static partial int sigaction(int signal, byte* handler, byte* former);
}
