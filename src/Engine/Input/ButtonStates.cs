namespace Engine;

/// <summary>
/// The state of a device's numbered buttons: which are pressed, and which were pressed or released in this frame. A button that
/// is pressed and released in the same frame still counts as held in that frame, so that quick clicks are not missed.
/// </summary>
sealed class ButtonStates(int count)
{
    readonly bool[] pressedButtons = new bool[count];
    readonly int[] pressedFrames = new int[count];
    readonly int[] releasedFrames = new int[count];
    int currentFrame = 1;

    public int Count => count;

    public void BeginFrame() => currentFrame++;

    public void Set(int button, bool isDown)
    {
        if (!IsValid(button) || pressedButtons[button] == isDown)
            return;
        pressedButtons[button] = isDown;
        (isDown ? pressedFrames : releasedFrames)[button] = currentFrame;
    }

    public bool IsHeld(int button) => IsValid(button) && (pressedButtons[button] || pressedFrames[button] == currentFrame);

    /// <summary>
    /// Returns whether the button is pressed right now. Unlike <see cref="IsHeld"/>, this can change within a frame.
    /// </summary>
    public bool IsDown(int button) => IsValid(button) && pressedButtons[button];

    public bool WasPressed(int button) => IsValid(button) && pressedFrames[button] == currentFrame;

    public bool WasReleased(int button) => IsValid(button) && releasedFrames[button] == currentFrame;

    bool IsValid(int button) => (uint)button < (uint)pressedButtons.Length;
}
