namespace Engine;

/// <summary>
/// Lets the mouse stand in for fingers where there is no touch screen: the left button is one finger, with Control held a
/// second one mirrors it about the screen's centre, and the wheel spreads or pinches two fingers around the pointer.
/// </summary>
sealed class MouseFingers(Fingers fingers)
{
    const long First = -1;
    const long Second = -2;

    /// <summary>How much one notch of the wheel spreads the two fingers.</summary>
    const float SpreadPerNotch = 1.1f;

    bool pressed;
    bool pinching;
    float notches;
    Vector2 centre;
    float spread;

    /// <summary>A pinch goes on while the wheel turns and lifts its fingers in the first frame without it.</summary>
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
