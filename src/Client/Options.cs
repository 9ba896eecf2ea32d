namespace Client;

/// <summary>The command-line options. Except for the link, they are for tests and tools; players use the settings.</summary>
/// <param name="Boot">The path of a boot script to run instead of the packaged one.</param>
/// <param name="Offscreen">Whether to render without a display.</param>
/// <param name="Frames">The number of frames after which the client ends, or null for no limit.</param>
/// <param name="Link">The link with which the player opened the game, for scripts.</param>
sealed record Options(string? Boot = null, bool Offscreen = false, int? Frames = null, string? Link = null)
{
    public static Options Current { get; set; } = new();

    /// <summary>
    /// Parses the command line. Throws an <see cref="ArgumentException"/> with a message for the user if it is invalid.
    /// </summary>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        var remaining = new Queue<string>(args);
        while (remaining.TryDequeue(out string? option))
        {
            options = option switch
            {
                "--boot" when remaining.TryDequeue(out string? file) && file != "" => options with { Boot = file },
                // The entry in the desktop's menu always contains "--link %u", but most starts have no link.
                "--link" => options with { Link = remaining.TryDequeue(out string? link) && link != "" ? link : null },
                "--offscreen" => options with { Offscreen = true },
                "--frames" when remaining.TryDequeue(out string? text) && int.TryParse(text, out int count) && count > 0 =>
                    options with
                    {
                        Frames = count,
                    },
                // The debugging tool reads the name for remote debugging from the command line itself.
                "-pellixClientRole" when remaining.TryDequeue(out _) => options,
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
