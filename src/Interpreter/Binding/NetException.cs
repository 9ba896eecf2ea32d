using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Carries .NET exceptions through the interpreter as the Python exception that says the same.</summary>
static class NetException
{
    internal static void Raise(Exception exception) => PyError.SetText(Known.ErrorType(NameOf(exception)), exception.Message);

    /// <summary>The .NET exception that a Python exception was made from, if it was.</summary>
    internal static Exception? Behind(PyObject? exception) => null;

    static string NameOf(Exception exception) =>
        exception switch
        {
            KeyNotFoundException => "KeyError",
            IndexOutOfRangeException => "IndexError",
            ArgumentException => "ValueError",
            OverflowException => "OverflowError",
            DivideByZeroException => "ZeroDivisionError",
            NotImplementedException => "NotImplementedError",
            FileNotFoundException or DirectoryNotFoundException => "FileNotFoundError",
            UnauthorizedAccessException => "PermissionError",
            TimeoutException => "TimeoutError",
            IOException => "OSError",
            OutOfMemoryException => "MemoryError",
            _ => "RuntimeError",
        };
}
