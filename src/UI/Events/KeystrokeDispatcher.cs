namespace Engine.Events;

/// <summary>
/// Sends the keystrokes of a frame to the selected object in their order. If a key or a click in between selects another
/// object, that object receives the remaining keystrokes. A long frame can contain many keystrokes.
/// </summary>
static class KeystrokeDispatcher
{
    static int nextIndex;
    static int availableCount;

    /// <summary>Starts the frame. The selected object receives an event in each frame, even if nothing was typed.</summary>
    /// <param name="count">The number of keystrokes that were typed before the first click of the frame.</param>
    public static void Begin(int count)
    {
        nextIndex = availableCount = 0;
        SetAvailable(count);
        Send();
    }

    /// <summary>Sends the keystrokes before an index that were not sent yet.</summary>
    public static void SendUntil(int count)
    {
        SetAvailable(count);
        if (nextIndex < availableCount)
            Send();
    }

    /// <summary>Returns the next keystroke. The receiver of the event calls this method.</summary>
    public static bool TryTakeNext(out Keystroke keystroke)
    {
        bool isAvailable = nextIndex < availableCount;
        keystroke = isAvailable ? Input.keystrokes[nextIndex++] : default;
        return isAvailable;
    }

    static void SetAvailable(int count) => availableCount = Math.Max(availableCount, Math.Min(count, Input.keystrokes.Count));

    static void Send()
    {
        while (EventSystem.Active is { } system)
        {
            var (receiver, previousIndex) = (system.selected, nextIndex);
            // A selected input field takes the keys that it needs.
            if (!system.SendToSelected(EventKind.UpdateSelected))
                SendNavigationKeys(receiver);
            if (nextIndex == previousIndex || nextIndex == availableCount || EventSystem.Active?.selected == receiver)
                break;
        }
        nextIndex = availableCount;
    }

    /// <summary>Sends the keys for navigation, submitting and canceling to a selected object that has not used them.</summary>
    static void SendNavigationKeys(SceneObject? selectedObject)
    {
        while (
            EventSystem.Active is { selected: { } current } system
            && current == selectedObject
            && TryTakeNext(out Keystroke keystroke)
        )
            switch (keystroke.key)
            {
                case KeyCode.LeftArrow:
                    system.SendToSelected(EventKind.Move, new MoveEventData(new(-1f, 0f)));
                    break;
                case KeyCode.RightArrow:
                    system.SendToSelected(EventKind.Move, new MoveEventData(new(1f, 0f)));
                    break;
                case KeyCode.UpArrow:
                    system.SendToSelected(EventKind.Move, new MoveEventData(new(0f, 1f)));
                    break;
                case KeyCode.DownArrow:
                    system.SendToSelected(EventKind.Move, new MoveEventData(new(0f, -1f)));
                    break;
                // Ignore the repetitions of a key that is held down.
                case KeyCode.Return or KeyCode.KeypadEnter when !keystroke.isRepeated:
                    system.SendToSelected(EventKind.Submit);
                    break;
                case KeyCode.Escape when !keystroke.isRepeated:
                    system.SendToSelected(EventKind.Cancel);
                    break;
            }
    }
}
