using Engine;
using Engine.Platform;

namespace EngineTests;

/// <summary>
/// Simulates mouse, touch and keyboard input. Each call runs one or more frames. Positions are in pixels from the bottom left.
/// </summary>
public static class InputSimulator
{
    public const double FrameTime = 1.0 / 60.0;

    static Vector2 mousePosition;

    /// <summary>
    /// Releases all mouse buttons and moves the pointer to the bottom left corner, to undo the input of earlier tests.
    /// </summary>
    public static void Begin()
    {
        InputEvents.HasTouchScreen = false;
        for (int button = 0; button < 3; button++)
            InputEvents.MouseButton(button, false);
        mousePosition = new(-1f, -1f);
        InputEvents.MouseMove(mousePosition, default);
        // A second frame removes the hover state of any object in the corner.
        Do(() => { });
        InputEvents.BeginFrame();
    }

    public static void Do(params Action[] events)
    {
        InputEvents.BeginFrame();
        foreach (Action raiseEvent in events)
            raiseEvent();
        Frame.Run(FrameTime);
    }

    public static void Wait(int frames)
    {
        for (int i = 0; i < frames; i++)
            Do();
    }

    public static void Point(float x, float y) => Do(() => MoveMouse(x, y));

    public static void Press(int button = 0) => Do(() => InputEvents.MouseButton(button, true));

    public static void Release(int button = 0) => Do(() => InputEvents.MouseButton(button, false));

    public static void Click(float x, float y, int button = 0)
    {
        Point(x, y);
        Press(button);
        Release(button);
    }

    /// <summary>
    /// Presses the left mouse button at one point and drags the pointer to another, without releasing the button.
    /// </summary>
    public static void Drag(float x, float y, float toX, float toY, int frames = 5)
    {
        Point(x, y);
        Press();
        for (int i = 1; i <= frames; i++)
            Point(x + (toX - x) * i / frames, y + (toY - y) * i / frames);
    }

    public static void Scroll(float notches) => Do(() => InputEvents.MouseWheel(new(0f, notches)));

    public static void Type(params KeyCode[] keys)
    {
        foreach (KeyCode key in keys)
            Do(() => InputEvents.Key(key, true), () => InputEvents.Key(key, false));
    }

    /// <summary>Types keys while another key, such as Control, is pressed.</summary>
    public static void TypeWith(KeyCode modifier, params KeyCode[] keys)
    {
        InputEvents.Key(modifier, true);
        Type(keys);
        InputEvents.Key(modifier, false);
    }

    public static void Write(string text) => Do(() => InputEvents.Text(text));

    static void MoveMouse(float x, float y)
    {
        var position = new Vector2(x, y);
        InputEvents.MouseMove(position, position - mousePosition);
        mousePosition = position;
    }
}
