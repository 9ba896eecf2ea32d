using Ambrix;
using Engine;
using Engine.Platform;
using QSDK;

namespace Client;

/// <summary>Reports fatal errors in the log, on the terminal and in a message box.</summary>
static class Faults
{
    /// <summary>Reports an error. The message box is only shown if there is a display.</summary>
    public static void Tell(Exception fault)
    {
        bool expected = fault is StartException or Interpreter.CApi.PythonLibraryException;
        XLog.Critical(expected ? fault.Message : $"{fault}\n{CrashService.Describe()}".TrimEnd());
        Console.Error.WriteLine(expected ? fault.Message : fault);
        if (!Options.Current.Offscreen)
            MessageBox.Show(Application.productName, fault.Message);
    }
}
