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

try
{
    using var window = Game.Build(options);
    return new GameLoop(window).Run(options.Frames);
}
catch (StartException e)
{
    Console.Error.WriteLine(e.Message);
    if (!options.Offscreen)
        MessageBox.Show(Application.productName, e.Message);
    return 1;
}
