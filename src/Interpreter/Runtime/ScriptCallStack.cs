using System.Runtime.InteropServices;
using System.Text;
using Interpreter.Binding;
using Microsoft.Win32.SafeHandles;

namespace Interpreter.Runtime;

/// <summary>
/// Reports the script call stack of the main thread to other threads, even if the main thread hangs. A signal makes Python's
/// module "faulthandler" write the stack.
/// </summary>
public static partial class ScriptCallStack
{
    /// <summary>The number of SIGUSR2, a signal that neither .NET nor the interpreter uses.</summary>
    const int DumpSignal = 12;

    const uint CloseOnExec = 1;
    const int PollInterval = 100;
    const int MaxPolls = 20;

    static SafeFileHandle? output;
    static int mainThread;

    /// <summary>
    /// Registers the signal that writes the call stack. Must be called on the main thread after each start of the interpreter.
    /// </summary>
    internal static void Register()
    {
        mainThread = gettid();
        output ??= new SafeFileHandle(memfd_create("calls", CloseOnExec), ownsHandle: true);
        using var faulthandler = PyObject.Import("faulthandler");
        int file = (int)output.DangerousGetHandle();
        bool allThreads = false;
        faulthandler.CallMethod("register", DumpSignal, file, allThreads);
        RuntimeSignals.EnableFaultHandler(faulthandler, file);
    }

    /// <summary>
    /// Returns the file, line and function of each call, starting with the innermost one, or null if no interpreter is running.
    /// </summary>
    public static string? Dump()
    {
        if (output is null || InterpreterSession.CurrentId == 0)
            return null;
        tgkill(Environment.ProcessId, mainThread, DumpSignal);
        // There is no signal for the end of the output, so wait until its length no longer changes.
        long length = 0;
        for (int i = 0; i < MaxPolls && (length == 0 || length < RandomAccess.GetLength(output)); i++)
        {
            length = RandomAccess.GetLength(output);
            Thread.Sleep(PollInterval);
        }
        byte[] text = new byte[length];
        RandomAccess.Read(output, text, fileOffset: 0);
        return Encoding.UTF8.GetString(text);
    }

    [LibraryImport("libc")]
    private static partial int gettid();

    [LibraryImport("libc")]
    private static partial int tgkill(int process, int thread, int signal);

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int memfd_create(string name, uint flags);
}
