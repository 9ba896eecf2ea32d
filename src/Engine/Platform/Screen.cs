using Engine.Events;
using Engine.Platform;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>A size the display can show in full-screen mode.</summary>
[ScriptApi]
public readonly record struct Resolution(int width, int height);

/// <summary>The area the game is drawn to: the window's inside, or the whole display in full-screen mode.</summary>
[ScriptApi]
public static unsafe class Screen
{
    /// <summary>The window itself; null while there is none.</summary>
    [NoVAzaviz]
    public static Window? window { get; private set; }

    public static int width { get; private set; }
    public static int height { get; private set; }

    /// <summary>Raised between frames, after the new size can be read.</summary>
    public static event Action? SizeChanged;

    public static bool fullScreen =>
        window is not null && SDL_GetWindowFlags(window.Handle).HasFlag(SDL_WindowFlags.SDL_WINDOW_FULLSCREEN);

    /// <summary>The size of the display, however large the window is; that of the window where no display tells.</summary>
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

    /// <summary>The sizes for full-screen mode from small to large; none when the display does not tell.</summary>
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
    /// Asks for another size; it holds once <see cref="SizeChanged"/> says so. In full-screen mode it is the nearest one
    /// that the display has.
    /// </summary>
    public static void SetResolution(int width, int height, bool fullScreen)
    {
        if (width <= 0)
            throw new ArgumentOutOfRangeException(nameof(width), width, "a screen has at least one pixel");
        if (height <= 0)
            throw new ArgumentOutOfRangeException(nameof(height), height, "a screen has at least one pixel");
        window?.SetSize(width, height, fullScreen);
    }

    /// <summary>Makes a window the one that the game is shown in.</summary>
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

    /// <summary>What a resized window does; layout tests call it without one.</summary>
    internal static void SetSize(int width, int height)
    {
        if ((width, height) == (Screen.width, Screen.height))
            return;
        (Screen.width, Screen.height) = (width, height);
        Listeners.Call(SizeChanged);
    }
}
