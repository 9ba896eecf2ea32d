using Engine.Platform;
using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Makes events of what the fingers, the mouse and the keys do. While it is off, the UI does not answer. Each pointer counts once: where
/// fingers stand in for the mouse or the mouse for fingers, only the real ones do.
/// </summary>
[ScriptApi]
public sealed class VoskStandaloneInputModule : Component
{
    readonly PointerGesture[] buttons = [new(-1, 0), new(-2, 1), new(-3, 2)];
    readonly Dictionary<int, PointerGesture> fingers = [];

    /// <summary>Fingers were there last, and the mouse has not been touched since: it points at nothing.</summary>
    bool isMouseAway;
    Vector2 mousePosition;
    int seenChanges = -1;

    /// <summary>The pointer of a finger or a button of the mouse; null when there is none.</summary>
    public PointerEventData? GetPointer(int pointerId) =>
        pointerId is < 0 and >= -3 ? buttons[-1 - pointerId].Data : fingers.GetValueOrDefault(pointerId)?.Data;

    internal bool HoldsControl => Array.Exists(buttons, HoldsAny) || fingers.Values.Any(HoldsAny);

    public override void OnDisable() => LetGo();

    /// <summary>No pointer is over anything or holds anything any more.</summary>
    internal void LetGo()
    {
        foreach (PointerGesture pointer in (PointerGesture[])[.. buttons, .. fingers.Values])
        {
            pointer.Cancel();
            pointer.Enter(null);
        }
        fingers.Clear();
    }

    /// <inheritdoc cref="EventSystem.ForgetPress"/>
    internal void ForgetPress(Transform changed)
    {
        foreach (PointerGesture button in buttons)
            button.ForgetPress(changed);
        foreach (PointerGesture finger in fingers.Values)
            finger.ForgetPress(changed);
    }

    /// <summary>Makes the events of this frame.</summary>
    [NoVAzaviz]
    public void Process()
    {
        bool hasFingers = Input.touchSupported && Input.touchCount > 0;
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        TypedKeys.Begin(hasFingers || changes.Count == 0 ? int.MaxValue : changes[0].Typed);
        if (hasFingers)
            SendFingers();
        else
            SendMouse();
        TypedKeys.SendUntil(int.MaxValue);
    }

    static bool HoldsAny(PointerGesture pointer) => pointer.Data.pressed.Exists() || pointer.Data.dragged.Exists();

    void SendFingers()
    {
        if (!isMouseAway)
            foreach (PointerGesture button in buttons)
            {
                button.Cancel();
                button.Enter(null);
            }
        isMouseAway = true;
        mousePosition = InputEvents.LatestMousePosition;
        int count = Input.touchCount;
        for (int i = 0; i < count; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (!fingers.TryGetValue(touch.fingerId, out PointerGesture? finger))
                fingers[touch.fingerId] = finger = new(touch.fingerId, 0);
            if (touch.phase == TouchPhase.Began)
            {
                // It may have gone on within the frame.
                Vector2 landing = touch.position - touch.deltaPosition;
                finger.MoveTo(landing, EventSystem.FindHit(landing), Time.unscaledTime);
                finger.Enter(finger.Data.hit.sceneObject);
                finger.Press();
            }
            finger.MoveTo(touch.position, EventSystem.FindHit(touch.position), Time.unscaledTime);
            if (touch.phase != TouchPhase.Canceled)
                finger.Enter(finger.Data.hit.sceneObject);
            finger.Drag();
            if (touch.phase < TouchPhase.Ended)
                continue;
            if (touch.phase == TouchPhase.Ended)
                finger.Release();
            else
                finger.Cancel();
            finger.Enter(null);
        }
    }

    void SendMouse()
    {
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        Vector2 wheel = Input.mouseScrollDelta;
        Vector2 position = InputEvents.LatestMousePosition;
        bool isUsed = changes.Count > 0 || !wheel.Equals(Vector2.zero) || !position.Equals(mousePosition);
        foreach (PointerGesture button in buttons)
            isUsed |= button.IsPressed;
        if (isMouseAway && !isUsed)
            return;
        isMouseAway = false;
        mousePosition = position;

        for (int i = 0; i < changes.Count; i++)
        {
            TypedKeys.SendUntil(changes[i].Typed);
            if (changes[i].Button < buttons.Length)
                Change(changes[i]);
        }
        PointerGesture left = buttons[0];
        // While nothing moves, neither the pointer nor the screens, nor a camera before those in the world, it is still over the same element.
        bool isSame =
            !isUsed
            && seenChanges == CanvasUpdates.Changes
            && !CanvasUpdates.IsInWorld
            && (left.Data.entered is null || left.Data.hit.sceneObject is not null);
        seenChanges = CanvasUpdates.Changes;
        MoveTo(position, isSame ? left.Data.hit : EventSystem.FindHit(position), Time.unscaledTime);
        if (!wheel.Equals(Vector2.zero))
        {
            left.Data.scrollDelta = wheel;
            EventSystem.SendUpwards(left.Data.hit.sceneObject, EventKind.Scroll, left.Data);
            left.Data.scrollDelta = Vector2.zero;
        }
        for (int i = 0; i < buttons.Length; i++)
            // While there was no canvas nobody has seen the end.
            if (!Input.GetMouseButton(i))
                buttons[i].Release();
    }

    /// <summary>A button goes down or up, there and then.</summary>
    void Change(in ButtonChange change)
    {
        MoveTo(change.Position, EventSystem.FindHit(change.Position), Time.unscaledTime - change.Ago);
        PointerGesture button = buttons[change.Button];
        if (change.IsCanceled)
            button.Cancel();
        else
            button.Release();
        if (change.IsDown)
            button.Press();
    }

    void MoveTo(Vector2 position, in RaycastResult hit, double time)
    {
        foreach (PointerGesture button in buttons)
            button.MoveTo(position, hit, time);
        buttons[0].Enter(hit.sceneObject);
        foreach (PointerGesture button in buttons)
            button.Drag();
    }
}
