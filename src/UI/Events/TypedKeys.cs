namespace Engine.Events;

/// <summary>
/// Hands what was typed in this frame to the selected object, in its order. A key, or a click in between, may select another one, which gets
/// the rest: in a long frame that can be half a name.
/// </summary>
static class TypedKeys
{
    static int taken;
    static int until;

    /// <summary>The selected object is told of every frame, whether something was typed or not.</summary>
    /// <param name="count">How many keystrokes it can have for now.</param>
    public static void Begin(int count)
    {
        taken = until = 0;
        Offer(count);
        Send();
    }

    /// <summary>Hands on those up to a place that nobody could have yet.</summary>
    public static void SendUntil(int count)
    {
        Offer(count);
        if (taken < until)
            Send();
    }

    /// <summary>The next one, for whoever is told of the frame.</summary>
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
            // A selected text field takes the keys that it needs.
            if (!system.SendToSelected(EventKind.UpdateSelected))
                Lead(told);
            if (taken == before || taken == until || EventSystem.Running?.selected == told)
                break;
        }
        taken = until;
    }

    /// <summary>Any other object hears of the keys that lead from one element to the next, or do something with it.</summary>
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
                // One that is held down means one thing, not many.
                case KeyCode.Return or KeyCode.KeypadEnter when !typed.isRepeated:
                    system.SendToSelected(EventKind.Submit);
                    break;
                case KeyCode.Escape when !typed.isRepeated:
                    system.SendToSelected(EventKind.Cancel);
                    break;
            }
    }
}
