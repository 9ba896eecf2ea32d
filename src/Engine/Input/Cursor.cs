using Engine.Platform;
using static SDL.SDL3;

namespace Engine;

/// <summary>The mouse pointer.</summary>
[ScriptApi]
public static unsafe class Cursor
{
    /// <summary>
    /// A locked pointer is hidden and stays where it is, while the axes "Mouse X" and "Mouse Y" go on without a limit.
    /// </summary>
    public static bool locked
    {
        get => Screen.window is { } window && SDL_GetWindowRelativeMouseMode(window.Handle);
        set
        {
            if (Screen.window is not { } window || locked == value)
                return;
            // SDL has moved it on. Once it is free, this would count as a movement.
            if (!value)
                SdlInput.PutMouse(InputEvents.MousePosition, window);
            SDL_SetWindowRelativeMouseMode(window.Handle, value);
        }
    }
}
