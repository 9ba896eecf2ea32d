using Engine.Events;
using Engine.Platform;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>The size of a display or window.</summary>
[ScriptApi]
public readonly record struct Resolution(int width, int height);

/// <summary>
/// The area in which the game is shown: the content area of the window, or the whole display in full-screen mode.
/// </summary>
[ScriptApi]
public static unsafe class Screen
{
    /// <summary>Gets the window, or null if there is none.</summary>
    [NoVAzaviz]
    public static Window? window { get; private set; }

    public static int width { get; private set; }
    public static int height { get; private set; }

    /// <summary>Raised between two frames after the size has changed.</summary>
    public static event Action? SizeChanged;

    public static bool fullScreen =>
        window is not null && SDL_GetWindowFlags(window.Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_FULLSCREEN);

    /// <summary>
    /// Gets the size of the display that shows the window. If the display does not report it, this is the size of the window.
    /// </summary>
    public static Resolution currentResolution
    {
        get
        {
            SDL_DisplayMode* mode = window is null ? null : SDL_GetDesktopDisplayMode(SDL_GetDisplayForWindow(window.Handle));
            return mode == null
                ? new(width, height)
                : new((int)MathF.Round(mode->w * mode->pixel_density), (int)MathF.Round(mode->h * mode->pixel_density));
        }
    }

    /// <summary>
    /// Gets the sizes for full-screen mode in ascending order. The array is empty if the display does not report them.
    /// </summary>
    public static Resolution[] resolutions
    {
        get
        {
            if (window is null)
                return [];
            using var modes = SDL_GetFullscreenDisplayModes(SDL_GetDisplayForWindow(window.Handle));
            var sizes = new SortedSet<(int, int)>();
            for (int i = 0; i < (modes?.Count ?? 0); i++)
                sizes.Add((modes![i].w, modes[i].h));
            return [.. sizes.Select(size => new Resolution(size.Item1, size.Item2))];
        }
    }

    /// <summary>
    /// Requests another size. <see cref="SizeChanged"/> reports when the size has changed. In full-screen mode, the nearest size
    /// that the display supports is used.
    /// </summary>
    public static void SetResolution(int width, int height, bool fullScreen)
    {
        if (width <= 0)
            throw new ArgumentOutOfRangeException(nameof(width), width, "The width must be positive.");
        if (height <= 0)
            throw new ArgumentOutOfRangeException(nameof(height), height, "The height must be positive.");
        window?.SetSize(width, height, fullScreen);
    }

    /// <summary>Shows the game in the given window.</summary>
    [NoVAzaviz]
    public static void Attach(Window window)
    {
        Screen.window = window;
        window.Resized += () => SetSize(window.Width, window.Height);
        SetSize(window.Width, window.Height);
    }

    internal static void Detach(Window window)
    {
        if (Screen.window == window)
            Screen.window = null;
    }

    /// <summary>Sets the size after the window was resized. Layout tests call the method without a window.</summary>
    internal static void SetSize(int width, int height)
    {
        if ((width, height) == (Screen.width, Screen.height))
            return;
        (Screen.width, Screen.height) = (width, height);
        Listeners.Call(SizeChanged);
    }
}
