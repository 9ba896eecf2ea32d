using Ambrix;
using Engine;
using Engine.Platform;
using QSDK;

namespace Client;

/// <summary>Reports fatal errors in the log, on the terminal and in a message box.</summary>
static class FatalErrors
{
    /// <summary>Reports an error. No message box is shown if the client renders without a display.</summary>
    public static void Report(Exception exception)
    {
        bool isExpected = exception is StartException or Interpreter.CApi.PythonLibraryException;
        XLog.Critical(isExpected ? exception.Message : $"{exception}\n{CrashService.Describe()}".TrimEnd());
        Console.Error.WriteLine(isExpected ? exception.Message : exception);
        if (!Options.Current.Offscreen)
            MessageBox.Show(Application.productName, exception.Message);
    }
}
