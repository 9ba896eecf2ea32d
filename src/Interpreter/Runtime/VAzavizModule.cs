using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;

namespace Interpreter.Runtime;

/// <summary>
/// The module "VAzaviz". It has the functions <c>write</c> and <c>flush</c> and replaces <c>sys.stdout</c> and <c>sys.stderr</c>.
/// </summary>
[PyModule("VAzaviz", AnyThread = true)]
public static partial class VAzavizModule
{
    [Py("encoding")]
    public const string Encoding = "utf-8";

    /// <summary>Specifies how characters that cannot be encoded are written.</summary>
    [Py("errors")]
    public const string Errors = "backslashreplace";

    [Py("write", Doc = "hook write", PositionalOnly = true)]
    public static void Write(BorrowedRef text)
    {
        string message = ScriptText.String(text);
        VAzaviz.Writer?.Invoke(message);
    }

    [Py("flush", Doc = "hook flush")]
    public static void Flush(PyArguments any) { }

    /// <summary>Returns false, so that libraries print no colors or progress bars, which a log cannot show.</summary>
    [Py("isatty", Doc = "Returns False, because a log cannot show colors.")]
    public static bool IsTerminal() => false;

    /// <summary>Writes an uncaught exception with its traceback as a single message.</summary>
    [Py("ExceptHook", Doc = "hook exception")]
    public static void ExceptHook(PyArguments exception)
    {
        if (exception.Count != 3)
        {
            VAzaviz.LogError("PyVAzaviz_ExceptHook failed args error");
            return;
        }
        using var sys = PyObject.Import("sys");
        string text;
        try
        {
            using var traceback = PyObject.Import("traceback");
            text = string.Concat(traceback.CallMethod<string[]>("format_exception", exception[0], exception[1], exception[2]));
        }
        catch (PyError error)
        {
            error.Dispose();
            sys.CallMethod("__excepthook__", exception[0], exception[1], exception[2]);
            return;
        }
        using PyObject output = sys.Get("stdout");
        output.CallMethod("write", text + "\n");
        LogRegistry.Default?.EnsureWritten(MemoryMarshal.AsBytes(text.AsSpan()));
    }
}
