namespace Engine;

/// <summary>The phases of a touch. Scripts compare the numeric values.</summary>
[ScriptApi]
public enum TouchPhase
{
    Began = 0,
    Moved = 1,
    Stationary = 2,
    Ended = 3,
    Canceled = 4,
}

/// <summary>The state of a finger on the screen in one frame. Positions are in screen pixels from the bottom left.</summary>
[ScriptApi]
public struct Touch
{
    public int fingerId;
    public Vector2 position;
    public Vector2 deltaPosition;
    public TouchPhase phase;
}
