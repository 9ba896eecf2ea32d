using System.Runtime.InteropServices;
using Ambrix;
using Client;
using Engine;
using Engine.Platform;

// The client begins here: Game.Build makes everything in order, GameLoop shows one frame after the other.
Options options;
try
{
    options = Options.Parse(args);
}
catch (ArgumentException e)
{
    Console.Error.WriteLine(e.Message);
    return 2;
}

using var terminated = PosixSignalRegistration.Create(PosixSignal.SIGTERM, QuitInOrder);
using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, QuitInOrder);
try
{
    using var window = Game.Build(options);
    return new GameLoop(window).Run(options.Frames);
}
catch (Exception e)
{
    XLog.Critical(e is StartException ? e.Message : e.ToString());
    Console.Error.WriteLine(e is StartException ? e.Message : e);
    if (!options.Offscreen)
        MessageBox.Show(Application.productName, e.Message);
    return 1;
}
finally
{
    Game.End();
}

static void QuitInOrder(PosixSignalContext signal)
{
    signal.Cancel = true;
    Application.Quit();
}
