using Ambrix;
using Engine;
using Engine.Platform;
using QSDK;

namespace Client;

/// <summary>Tells the player why the client cannot go on.</summary>
static class Faults
{
    /// <summary>In the log, on the terminal and, where there is a display, in a window.</summary>
    public static void Tell(Exception fault)
    {
        bool expected = fault is StartException or Interpreter.CApi.PythonLibraryException;
        XLog.Critical(expected ? fault.Message : $"{fault}\n{CrashService.Describe()}".TrimEnd());
        Console.Error.WriteLine(expected ? fault.Message : fault);
        if (!Options.Current.Offscreen)
            MessageBox.Show(Application.productName, fault.Message);
    }
}
