namespace Engine.Events;

/// <summary>
/// Handles one pointer from press to release, and distinguishes clicks from drags. A click is a press and a release over the same
/// object. A drag prevents the click, unless the dragged object is also the pressed one. In that case, the object itself decides
/// with <see cref="PointerEventData.eligibleForClick"/>.
/// </summary>
sealed class PointerGesture(int pointerId, int button)
{
    /// <summary>The maximum time between the clicks of a double click, in seconds.</summary>
    const double DoubleClickTime = 0.3;

    public PointerEventData Data { get; } = new() { pointerId = pointerId, button = button };

    public bool IsPressed { get; private set; }

    /// <summary>Updates the position of the pointer and the element under it.</summary>
    public void MoveTo(Vector2 position, in RaycastResult hit, double time)
    {
        Data.time = time;
        Data.delta = position - Data.position;
        Data.position = position;
        Data.hit = hit;
        Data.Reset();
    }

    /// <summary>
    /// Notifies the objects that the pointer has left or entered. The parents of an element are notified as well.
    /// </summary>
    public void SetHoveredObject(SceneObject? target)
    {
        if (Data.entered == target && (target is null || target.Exists() && AreParentsUnchanged(target.transform)))
            return;
        Data.entered = target.Exists() ? target : null;
        Data.SwapHoveredObjects();
        Data.HoveredObjects.Clear();
        for (Transform? current = Data.entered?.transform; current is not null; current = current.parent)
            Data.HoveredObjects.Add(current.sceneObject);
        // A handler may release all pointers.
        for (int i = 0; i < Data.PreviouslyHoveredObjects.Count; i++)
            if (!Data.HoveredObjects.Contains(Data.PreviouslyHoveredObjects[i]))
                EventSystem.Send(Data.PreviouslyHoveredObjects[i], EventKind.PointerExit, Data);
        for (int i = 0; i < Data.HoveredObjects.Count; i++)
            if (!Data.PreviouslyHoveredObjects.Contains(Data.HoveredObjects[i]))
                EventSystem.Send(Data.HoveredObjects[i], EventKind.PointerEnter, Data);
        Data.PreviouslyHoveredObjects.Clear();
    }

    /// <summary>
    /// Returns whether the parents of the element are unchanged. The element may have been moved to another parent under the
    /// pointer.
    /// </summary>
    bool AreParentsUnchanged(Transform element)
    {
        int count = 0;
        for (Transform? current = element; current is not null; current = current.parent)
            if (count == Data.HoveredObjects.Count || Data.HoveredObjects[count++] != current.sceneObject)
                return false;
        return count == Data.HoveredObjects.Count;
    }

    public void Press()
    {
        IsPressed = true;
        SceneObject? target = Data.hit.sceneObject;
        Data.eligibleForClick = true;
        Data.dragging = false;
        Data.useDragThreshold = true;
        Data.delta = Vector2.zero;
        EventSystem system = EventSystem.current;
        bool isSamePosition = Vector2.Distance(Data.position, Data.pressPosition) < system.DragDistance;
        Data.pressPosition = Data.position;
        Data.pressHit = Data.hit;
        EventSystem.RecordPress(button, Data.hit);
        // A press outside the selected object deselects it.
        if (system.selected is { } selectedObject && EventSystem.FindHandler(target, EventKind.Select) != selectedObject)
            system.selected = null;

        Data.clicked = EventSystem.FindHandler(target, EventKind.PointerClick);
        Data.dragged = EventSystem.FindHandler(target, EventKind.Drag);
        Data.pressed = EventSystem.FindHandler(target, EventKind.PointerDown) ?? Data.clicked;
        bool isRepeated = isSamePosition && Data.clicked == Data.LastClicked && Data.time - Data.LastClickTime < DoubleClickTime;
        Data.clickCount = isRepeated ? Data.clickCount + 1 : 1;
        EventSystem.Send(Data.pressed, EventKind.PointerDown, Data);
        EventSystem.Send(Data.dragged, EventKind.InitializePotentialDrag, Data);
    }

    public void Drag()
    {
        if (!IsPressed || Data.dragged is null || Data.delta.Equals(Vector2.zero))
            return;
        if (!Data.dragging)
        {
            float distance = Vector2.Distance(Data.position, Data.pressPosition);
            if (Data.useDragThreshold && distance < EventSystem.current.DragDistance)
                return;
            Data.dragging = true;
            EventSystem.Send(Data.dragged, EventKind.BeginDrag, Data);
        }
        if (Data.pressed != Data.dragged)
            ReleasePressedObject();
        EventSystem.Send(Data.dragged, EventKind.Drag, Data);
    }

    public void Release()
    {
        if (!IsPressed)
            return;
        IsPressed = false;
        EventSystem.Send(Data.pressed, EventKind.PointerUp, Data);
        SceneObject? target = Data.hit.sceneObject;
        if (
            Data.eligibleForClick
            && Data.clicked.Exists()
            && EventSystem.FindHandler(target, EventKind.PointerClick) == Data.clicked
        )
        {
            (Data.LastClicked, Data.LastClickTime) = (Data.clicked, Data.time);
            EventSystem.Send(Data.clicked, EventKind.PointerClick, Data);
        }
        else
        {
            Data.LastClicked = null;
            // The dragged object may have been destroyed during the drag.
            if (Data.dragging && Data.dragged.Exists())
                EventSystem.SendUpwards(target, EventKind.Drop, Data);
        }
        if (Data.dragging)
            EventSystem.Send(Data.dragged, EventKind.EndDrag, Data);
        Reset();
    }

    /// <inheritdoc cref="EventSystem.CancelPress"/>
    public void CancelClick(Transform container)
    {
        if (Data.clicked.Exists() && Data.clicked.transform.IsChildOf(container))
            Data.eligibleForClick = false;
    }

    /// <summary>
    /// Ends the press without a click or a drop, for example because the operating system has canceled the touch.
    /// </summary>
    public void Cancel()
    {
        if (!IsPressed)
            return;
        IsPressed = false;
        ReleasePressedObject();
        if (Data.dragging)
            EventSystem.Send(Data.dragged, EventKind.EndDrag, Data);
        Reset();
    }

    void ReleasePressedObject()
    {
        Data.eligibleForClick = false;
        SceneObject? pressedObject = Data.pressed;
        (Data.pressed, Data.clicked) = (null, null);
        EventSystem.Send(pressedObject, EventKind.PointerUp, Data);
    }

    void Reset()
    {
        Data.eligibleForClick = Data.dragging = false;
        (Data.pressed, Data.clicked, Data.dragged) = (null, null, null);
    }
}
