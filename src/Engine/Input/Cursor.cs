using Engine.Platform;
using static SDL.SDL3;

namespace Engine;

/// <summary>The mouse pointer.</summary>
[ScriptApi]
public static unsafe class Cursor
{
    /// <summary>
    /// Gets or sets whether the mouse pointer is locked. A locked pointer is hidden and does not move, but the axes "Mouse X" and
    /// "Mouse Y" still report the movement of the mouse without limits.
    /// </summary>
    public static bool locked
    {
        get => Screen.window is { } window && SDL_GetWindowRelativeMouseMode(window.Handle);
        set
        {
            if (Screen.window is not { } window || locked == value)
                return;
            // SDL has moved the pointer in the meantime. Without this call, that would count as a movement after unlocking.
            if (!value)
                SdlInput.WarpMouse(InputEvents.MousePosition, window);
            SDL_SetWindowRelativeMouseMode(window.Handle, value);
        }
    }
}
