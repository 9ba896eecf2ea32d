namespace Engine;

/// <summary>
/// Creates touches from the mouse if there is no touch screen. The left button is a finger. With Control held, a second finger
/// mirrors the first at the center of the screen. The mouse wheel moves two fingers apart or together around the pointer.
/// </summary>
sealed class TouchSimulator(Fingers fingers)
{
    const long FirstFinger = -1;
    const long SecondFinger = -2;

    /// <summary>The factor by which one notch of the mouse wheel changes the distance of the two fingers.</summary>
    const float SpreadPerNotch = 1.1f;

    bool isPressed;
    bool isPinching;
    float pendingNotches;
    Vector2 center;
    float spread;

    /// <summary>Moves the fingers of a pinch. The pinch ends in the first frame in which the mouse wheel does not turn.</summary>
    public void BeginFrame()
    {
        if (!isPinching)
            return;
        if (pendingNotches == 0f)
        {
            EndPinch();
            return;
        }
        spread *= MathF.Pow(SpreadPerNotch, pendingNotches);
        pendingNotches = 0f;
        fingers.Move(FirstFinger, new(center.x - spread, center.y));
        fingers.Move(SecondFinger, new(center.x + spread, center.y));
    }

    public void Wheel(float notches, Vector2 position)
    {
        if (isPressed || notches == 0f)
            return;
        pendingNotches += notches;
        if (isPinching)
            return;
        isPinching = true;
        center = position;
        spread = Screen.height / 10f;
        fingers.Down(FirstFinger, new(center.x - spread, center.y));
        fingers.Down(SecondFinger, new(center.x + spread, center.y));
    }

    public void Press(Vector2 position, bool isMirrored)
    {
        EndPinch();
        isPressed = true;
        fingers.Down(FirstFinger, position);
        if (isMirrored)
            fingers.Down(SecondFinger, Mirror(position));
    }

    public void Move(Vector2 position)
    {
        if (!isPressed)
            return;
        fingers.Move(FirstFinger, position);
        fingers.Move(SecondFinger, Mirror(position));
    }

    public void Release()
    {
        if (!isPressed)
            return;
        isPressed = false;
        fingers.Up(FirstFinger);
        fingers.Up(SecondFinger);
    }

    void EndPinch()
    {
        if (!isPinching)
            return;
        isPinching = false;
        pendingNotches = 0f;
        fingers.Up(FirstFinger);
        fingers.Up(SecondFinger);
    }

    static Vector2 Mirror(Vector2 position) => new(Screen.width - position.x, Screen.height - position.y);
}
