namespace Engine;

/// <summary>
/// Creates touches from the mouse if there is no touch screen. The left button is a finger. With Control held, a second finger
/// mirrors the first at the center of the screen. The mouse wheel moves two fingers apart or together around the pointer.
/// </summary>
sealed class MouseFingers(Fingers fingers)
{
    const long First = -1;
    const long Second = -2;

    /// <summary>The factor by which one notch of the mouse wheel changes the distance of the two fingers.</summary>
    const float SpreadPerNotch = 1.1f;

    bool pressed;
    bool pinching;
    float notches;
    Vector2 centre;
    float spread;

    /// <summary>Moves the fingers of a pinch. The pinch ends in the first frame in which the mouse wheel does not turn.</summary>
    public void BeginFrame()
    {
        if (!pinching)
            return;
        if (notches == 0f)
        {
            EndPinch();
            return;
        }
        spread *= MathF.Pow(SpreadPerNotch, notches);
        notches = 0f;
        fingers.Move(First, new(centre.x - spread, centre.y));
        fingers.Move(Second, new(centre.x + spread, centre.y));
    }

    public void Wheel(float turned, Vector2 position)
    {
        if (pressed || turned == 0f)
            return;
        notches += turned;
        if (pinching)
            return;
        pinching = true;
        centre = position;
        spread = Screen.height / 10f;
        fingers.Down(First, new(centre.x - spread, centre.y));
        fingers.Down(Second, new(centre.x + spread, centre.y));
    }

    public void Press(Vector2 position, bool mirrored)
    {
        EndPinch();
        pressed = true;
        fingers.Down(First, position);
        if (mirrored)
            fingers.Down(Second, Mirror(position));
    }

    public void Move(Vector2 position)
    {
        if (!pressed)
            return;
        fingers.Move(First, position);
        fingers.Move(Second, Mirror(position));
    }

    public void Release()
    {
        if (!pressed)
            return;
        pressed = false;
        fingers.Up(First);
        fingers.Up(Second);
    }

    void EndPinch()
    {
        if (!pinching)
            return;
        pinching = false;
        notches = 0f;
        fingers.Up(First);
        fingers.Up(Second);
    }

    static Vector2 Mirror(Vector2 position) => new(Screen.width - position.x, Screen.height - position.y);
}
