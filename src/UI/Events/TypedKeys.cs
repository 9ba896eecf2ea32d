namespace Engine.Events;

/// <summary>
/// Sends the keystrokes of a frame to the selected object in their order. If a key or a click in between selects another object,
/// that object receives the remaining keystrokes. In a long frame, this can be half a name.
/// </summary>
static class TypedKeys
{
    static int taken;
    static int until;

    /// <summary>Starts the frame. The selected object receives an event in each frame, even if nothing was typed.</summary>
    /// <param name="count">The number of keystrokes that are available for now.</param>
    public static void Begin(int count)
    {
        taken = until = 0;
        Offer(count);
        Send();
    }

    /// <summary>Sends the keystrokes before an index that were not sent yet.</summary>
    public static void SendUntil(int count)
    {
        Offer(count);
        if (taken < until)
            Send();
    }

    /// <summary>Returns the next keystroke. The receiver of the event calls this method.</summary>
    public static bool Take(out Keystroke typed)
    {
        bool isThere = taken < until;
        typed = isThere ? Input.keystrokes[taken++] : default;
        return isThere;
    }

    static void Offer(int count) => until = Math.Max(until, Math.Min(count, Input.keystrokes.Count));

    static void Send()
    {
        while (EventSystem.Running is { } system)
        {
            var (told, before) = (system.selected, taken);
            // A selected input field takes the keys that it needs.
            if (!system.SendToSelected(EventKind.UpdateSelected))
                Lead(told);
            if (taken == before || taken == until || EventSystem.Running?.selected == told)
                break;
        }
        taken = until;
    }

    /// <summary>Sends the keys for navigation, submitting and canceling to any other selected object.</summary>
    static void Lead(SceneObject? selected)
    {
        while (EventSystem.Running is { selected: { } now } system && now == selected && Take(out Keystroke typed))
            switch (typed.key)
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
                case KeyCode.Return or KeyCode.KeypadEnter when !typed.isRepeated:
                    system.SendToSelected(EventKind.Submit);
                    break;
                case KeyCode.Escape when !typed.isRepeated:
                    system.SendToSelected(EventKind.Cancel);
                    break;
            }
    }
}
