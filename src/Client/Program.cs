using System.Runtime.InteropServices;
using Client;
using Engine.Platform;

Console.SetError(new TerminalWriter(Console.OpenStandardError()));
Programs.RemoveRelativeDirectories();

// The entry point of the client. Game.Initialize initializes all systems, GameLoop runs the frames, and StartGame starts the
// scripts at the beginning of the first frame.
try
{
    Options.Current = Options.Parse(args);
}
catch (ArgumentException e)
{
    Console.Error.WriteLine(e.Message);
    return 2;
}

using var terminateHandler = PosixSignalRegistration.Create(PosixSignal.SIGTERM, QuitSignals.Handle);
using var interruptHandler = PosixSignalRegistration.Create(PosixSignal.SIGINT, QuitSignals.Handle);
using var hangupHandler = QuitSignals.IgnoresHangup
    ? null
    : PosixSignalRegistration.Create(PosixSignal.SIGHUP, QuitSignals.Handle);
int exitCode;
try
{
    StartupMemory.Reserve();
    StartProfile.Start();
    using Window window = Client.Game.Initialize(Options.Current);
    exitCode = new GameLoop(window).Run(Options.Current.Frames);
}
catch (Exception e)
{
    FatalErrors.Report(e);
    return 1;
}
finally
{
    Client.Game.ShutDown();
    StartProfile.Save();
}
if (Restart.IsRequested)
{
    Console.Error.WriteLine($"The client cannot be restarted: {Restart.Run()}");
    return 1;
}
return exitCode;
