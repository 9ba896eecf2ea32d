using System.Runtime.InteropServices;
using Client;
using Engine.Platform;

Console.SetError(new Terminal(Console.OpenStandardError()));
Programs.RemoveRelativeDirectories();

// The entry point of the client. Game.Build initializes all systems, GameLoop runs the frames, and StartGame starts the scripts
// before the first frame.
try
{
    Options.Current = Options.Parse(args);
}
catch (ArgumentException e)
{
    Console.Error.WriteLine(e.Message);
    return 2;
}

using var terminated = PosixSignalRegistration.Create(PosixSignal.SIGTERM, QuitSignals.Receive);
using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, QuitSignals.Receive);
using var leftAlone = QuitSignals.IsToOutliveTerminal
    ? null
    : PosixSignalRegistration.Create(PosixSignal.SIGHUP, QuitSignals.Receive);
int exitCode;
try
{
    StartMemory.SetAside();
    StartProfile.Use();
    using Window window = Client.Game.Build(Options.Current);
    exitCode = new GameLoop(window).Run(Options.Current.Frames);
}
catch (Exception e)
{
    Faults.Tell(e);
    return 1;
}
finally
{
    Client.Game.End();
    StartProfile.Keep();
}
if (Restart.IsAsked)
{
    Console.Error.WriteLine($"The client cannot be restarted: {Restart.Run()}");
    return 1;
}
return exitCode;
