using System.Runtime.InteropServices;
using System.Text;
using Interpreter.Binding;
using Microsoft.Win32.SafeHandles;

namespace Interpreter.Runtime;

/// <summary>
/// Tells other threads where in the scripts the main thread is, even if it never comes back from there. A signal makes it write
/// down its calls, whatever it is doing: that is what the interpreter's module "faulthandler" is for.
/// </summary>
public static partial class HungScripts
{
    /// <summary>SIGUSR2, for which neither .NET nor the interpreter has a use.</summary>
    const int WriteCalls = 12;

    const uint CloseOnExec = 1;
    const int Pause = 100;
    const int MostPauses = 20;

    static SafeFileHandle? calls;
    static int mainThread;

    /// <summary>Call on the main thread after each start of the interpreter.</summary>
    internal static void Watch()
    {
        mainThread = gettid();
        calls ??= new SafeFileHandle(memfd_create("calls", CloseOnExec), ownsHandle: true);
        using var handler = PyObject.Import("faulthandler");
        int file = (int)calls.DangerousGetHandle();
        bool allThreads = false;
        handler.CallMethod("register", WriteCalls, file, allThreads);
        RuntimeSignals.KeepFrom(handler, file);
    }

    /// <summary>Files, lines and functions, the innermost first; null while no interpreter runs.</summary>
    public static string? Describe()
    {
        if (calls is null || InterpreterRun.Number == 0)
            return null;
        tgkill(Environment.ProcessId, mainThread, WriteCalls);
        // Nobody says when the last line is there, so it is the one that no other has followed.
        long length = 0;
        for (int i = 0; i < MostPauses && (length == 0 || length < RandomAccess.GetLength(calls)); i++)
        {
            length = RandomAccess.GetLength(calls);
            Thread.Sleep(Pause);
        }
        byte[] text = new byte[length];
        RandomAccess.Read(calls, text, fileOffset: 0);
        return Encoding.UTF8.GetString(text);
    }

    [LibraryImport("libc")]
    private static partial int gettid();

    [LibraryImport("libc")]
    private static partial int tgkill(int process, int thread, int signal);

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int memfd_create(string name, uint flags);
}
