namespace Engine;

/// <summary>What a finger did in this frame. Scripts compare the numbers.</summary>
[ScriptApi]
public enum TouchPhase
{
    Began = 0,
    Moved = 1,
    Stationary = 2,
    Ended = 3,
    Canceled = 4,
}

/// <summary>One finger on the screen in one frame; positions are in screen pixels from the bottom left.</summary>
[ScriptApi]
public struct Touch
{
    public int fingerId;
    public Vector2 position;
    public Vector2 deltaPosition;
    public TouchPhase phase;
}
