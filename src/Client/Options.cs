namespace Client;

/// <summary>What the command line asks for. Apart from the link it serves tests and tools; players use the settings.</summary>
/// <param name="Boot">The boot script to run instead of the packaged one.</param>
/// <param name="Offscreen">Draw without a display.</param>
/// <param name="Frames">End after so many frames.</param>
/// <param name="Link">The link with which the player has opened the game; scripts get it.</param>
sealed record Options(string? Boot = null, bool Offscreen = false, int? Frames = null, string? Link = null)
{
    /// <summary>Those of this run.</summary>
    public static Options Current { get; set; } = new();

    /// <summary>Throws an <see cref="ArgumentException"/> that says in one sentence what is wrong.</summary>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        var rest = new Queue<string>(args);
        while (rest.TryDequeue(out string? option))
        {
            options = option switch
            {
                "--boot" when rest.TryDequeue(out string? file) && file != "" => options with { Boot = file },
                // The player's menu has "--link %u" for all starts, and only some have a link.
                "--link" => options with { Link = rest.TryDequeue(out string? link) && link != "" ? link : null },
                "--offscreen" => options with { Offscreen = true },
                "--frames" when rest.TryDequeue(out string? text) && int.TryParse(text, out int count) && count > 0 =>
                    options with
                    {
                        Frames = count,
                    },
                // A name for the desk of remote debugging. The tool that connects to it looks for that itself.
                "-pellixClientRole" when rest.TryDequeue(out _) => options,
                "--boot" => throw new ArgumentException("--boot needs the name of a file."),
                "--frames" => throw new ArgumentException("--frames needs a number above 0."),
                _ => throw new ArgumentException(
                    $"There is no option {option}, only --boot FILE, --link LINK, --offscreen and --frames N."
                ),
            };
        }
        return options;
    }
}
