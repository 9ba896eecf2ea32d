using Engine.Platform;
using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Creates the pointer and keyboard events from the input of fingers, mouse and keys. While it is disabled, the UI does not
/// respond. Touches that the system simulates for a mouse, and mouse events that it simulates for touches, are ignored.
/// </summary>
[ScriptApi]
public sealed class VoskStandaloneInputModule : Component
{
    readonly PointerGesture[] buttons = [new(-1, 0), new(-2, 1), new(-3, 2)];
    readonly Dictionary<int, PointerGesture> fingers = [];

    /// <summary>Whether fingers were used last. The mouse then points at nothing until it is used again.</summary>
    bool isMouseInactive;
    Vector2 mousePosition;
    int lastCanvasChange = -1;

    /// <summary>Returns the pointer of a finger or of a mouse button, or null if there is none.</summary>
    public PointerEventData? GetPointer(int pointerId) =>
        pointerId is < 0 and >= -3 ? buttons[-1 - pointerId].Data : fingers.GetValueOrDefault(pointerId)?.Data;

    internal bool IsHoldingControl => Array.Exists(buttons, IsHolding) || fingers.Values.Any(IsHolding);

    public override void OnDisable() => ReleasePointers();

    /// <summary>Cancels the actions of all pointers, and notifies the objects under them that the pointers have left.</summary>
    internal void ReleasePointers()
    {
        foreach (PointerGesture pointer in (PointerGesture[])[.. buttons, .. fingers.Values])
        {
            pointer.Cancel();
            pointer.SetHoveredObject(null);
        }
        fingers.Clear();
    }

    /// <inheritdoc cref="EventSystem.CancelPress"/>
    internal void CancelPress(Transform container)
    {
        foreach (PointerGesture button in buttons)
            button.CancelClick(container);
        foreach (PointerGesture finger in fingers.Values)
            finger.CancelClick(container);
    }

    /// <summary>Sends the events of this frame. The <see cref="EventSystem"/> calls this method.</summary>
    [NoVAzaviz]
    public void Process()
    {
        bool hasFingers = Input.touchSupported && Input.touchCount > 0;
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        KeystrokeDispatcher.Begin(hasFingers || changes.Count == 0 ? int.MaxValue : changes[0].PrecedingKeystrokes);
        if (hasFingers)
            ProcessTouches();
        else
            ProcessMouse();
        KeystrokeDispatcher.SendUntil(int.MaxValue);
    }

    static bool IsHolding(PointerGesture pointer) => pointer.Data.pressed.Exists() || pointer.Data.dragged.Exists();

    void ProcessTouches()
    {
        if (!isMouseInactive)
            foreach (PointerGesture button in buttons)
            {
                button.Cancel();
                button.SetHoveredObject(null);
            }
        isMouseInactive = true;
        mousePosition = InputEvents.LatestMousePosition;
        int count = Input.touchCount;
        for (int i = 0; i < count; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (!fingers.TryGetValue(touch.fingerId, out PointerGesture? finger))
                fingers[touch.fingerId] = finger = new(touch.fingerId, 0);
            if (touch.phase == TouchPhase.Began)
            {
                // The finger may have moved after it touched the screen in this frame.
                Vector2 startPosition = touch.position - touch.deltaPosition;
                finger.MoveTo(startPosition, EventSystem.FindFrontElement(startPosition), Time.unscaledTime);
                finger.SetHoveredObject(finger.Data.hit.sceneObject);
                finger.Press();
            }
            finger.MoveTo(touch.position, EventSystem.FindFrontElement(touch.position), Time.unscaledTime);
            if (touch.phase != TouchPhase.Canceled)
                finger.SetHoveredObject(finger.Data.hit.sceneObject);
            finger.Drag();
            if (touch.phase < TouchPhase.Ended)
                continue;
            if (touch.phase == TouchPhase.Ended)
                finger.Release();
            else
                finger.Cancel();
            finger.SetHoveredObject(null);
        }
    }

    void ProcessMouse()
    {
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        Vector2 wheel = Input.mouseScrollDelta;
        Vector2 position = InputEvents.LatestMousePosition;
        bool isUsed = changes.Count > 0 || !wheel.Equals(Vector2.zero) || !position.Equals(mousePosition);
        foreach (PointerGesture button in buttons)
            isUsed |= button.IsPressed;
        if (isMouseInactive && !isUsed)
            return;
        isMouseInactive = false;
        mousePosition = position;

        for (int i = 0; i < changes.Count; i++)
        {
            KeystrokeDispatcher.SendUntil(changes[i].PrecedingKeystrokes);
            if (changes[i].Button < buttons.Length)
                ProcessButtonChange(changes[i]);
        }
        PointerGesture left = buttons[0];
        // The pointer is still over the same element if neither the pointer nor any canvas has changed, and if there are no
        // canvases in the world, in front of which the camera may move.
        bool isSame =
            !isUsed
            && lastCanvasChange == CanvasUpdates.ChangeCount
            && !CanvasUpdates.HasWorldCanvas
            && (left.Data.entered is null || left.Data.hit.sceneObject is not null);
        lastCanvasChange = CanvasUpdates.ChangeCount;
        MovePointers(position, isSame ? left.Data.hit : EventSystem.FindFrontElement(position), Time.unscaledTime);
        if (!wheel.Equals(Vector2.zero))
        {
            left.Data.scrollDelta = wheel;
            EventSystem.SendUpwards(left.Data.hit.sceneObject, EventKind.Scroll, left.Data);
            left.Data.scrollDelta = Vector2.zero;
        }
        for (int i = 0; i < buttons.Length; i++)
            // A release is not reported while there is no canvas.
            if (!Input.GetMouseButton(i))
                buttons[i].Release();
    }

    /// <summary>Handles a button that was pressed or released, at the position and time of the change.</summary>
    void ProcessButtonChange(in ButtonChange change)
    {
        MovePointers(change.Position, EventSystem.FindFrontElement(change.Position), Time.unscaledTime - change.Age);
        PointerGesture button = buttons[change.Button];
        if (change.IsCanceled)
            button.Cancel();
        else
            button.Release();
        if (change.IsDown)
            button.Press();
    }

    void MovePointers(Vector2 position, in RaycastResult hit, double time)
    {
        foreach (PointerGesture button in buttons)
            button.MoveTo(position, hit, time);
        buttons[0].SetHoveredObject(hit.sceneObject);
        foreach (PointerGesture button in buttons)
            button.Drag();
    }
}
