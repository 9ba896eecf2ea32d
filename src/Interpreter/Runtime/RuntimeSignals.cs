using System.Runtime.InteropServices;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>
/// The signals that .NET converts to exceptions, such as NullReferenceException and DivideByZeroException. If other code replaces
/// their handlers, the next such signal crashes or blocks the client.
/// </summary>
public static unsafe partial class RuntimeSignals
{
    /// <summary>The numbers of SIGILL, SIGBUS, SIGFPE and SIGSEGV.</summary>
    static readonly int[] signals = [4, 7, 8, 11];

    /// <summary>The size of a buffer for a signal handler, larger than the system's structure.</summary>
    const int HandlerSize = 1024;

    public static bool Contains(int signal) => signals.Contains(signal);

    /// <summary>
    /// Enables Python's module "faulthandler" and then restores the .NET handlers of <see cref="signals"/>. If a script enables
    /// the module again, only the output file changes.
    /// </summary>
    internal static void EnableFaultHandler(PyObject faulthandler, int file)
    {
        byte* handlers = stackalloc byte[signals.Length * HandlerSize];
        for (int i = 0; i < signals.Length; i++)
            CheckResult(sigaction(signals[i], null, handlers + i * HandlerSize));
        faulthandler.CallMethod("enable", file);
        for (int i = 0; i < signals.Length; i++)
            CheckResult(sigaction(signals[i], handlers + i * HandlerSize, null));
    }

    static void CheckResult(int result)
    {
        if (result != 0)
            throw new InvalidOperationException($"sigaction: {Marshal.GetLastPInvokeErrorMessage()}");
    }

    [LibraryImport("libc", SetLastError = true)]
    private static partial int sigaction(int signal, byte* handler, byte* previousHandler);
}
