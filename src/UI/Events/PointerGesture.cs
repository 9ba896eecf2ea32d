namespace Engine.Events;

/// <summary>
/// One pointer from press to release: tells clicks and drags apart, and whose they are. A click belongs to the object that was under
/// both; a drag takes it away, unless the object that is dragged is the pressed one, which decides for itself.
/// </summary>
sealed class PointerGesture(int pointerId, int button)
{
    /// <summary>Seconds between the clicks of a double click.</summary>
    const double DoubleClickTime = 0.3;

    public PointerEventData Data { get; } = new() { pointerId = pointerId, button = button };

    public bool IsPressed { get; private set; }

    /// <summary>The pointer is there now, over this element.</summary>
    public void MoveTo(Vector2 position, in RaycastResult hit, double time)
    {
        Data.time = time;
        Data.delta = position - Data.position;
        Data.position = position;
        Data.hit = hit;
        Data.Reset();
    }

    /// <summary>Tells the objects that the pointer has left and those that it has come to. Both know it from what lies below them, too.</summary>
    public void Enter(SceneObject? target)
    {
        if (Data.entered == target && (target is null || target.Exists() && IsOverAll(target.transform)))
            return;
        Data.entered = target.Exists() ? target : null;
        Data.SwapOver();
        Data.Over.Clear();
        for (Transform? at = Data.entered?.transform; at is not null; at = at.parent)
            Data.Over.Add(at.sceneObject);
        // Handlers may take the pointer away altogether.
        for (int i = 0; i < Data.FormerlyOver.Count; i++)
            if (!Data.Over.Contains(Data.FormerlyOver[i]))
                EventSystem.Send(Data.FormerlyOver[i], EventKind.PointerExit, Data);
        for (int i = 0; i < Data.Over.Count; i++)
            if (!Data.FormerlyOver.Contains(Data.Over[i]))
                EventSystem.Send(Data.Over[i], EventKind.PointerEnter, Data);
        Data.FormerlyOver.Clear();
    }

    /// <summary>What stands above the element is still the same: somebody may have carried it elsewhere under the pointer.</summary>
    bool IsOverAll(Transform element)
    {
        int count = 0;
        for (Transform? at = element; at is not null; at = at.parent)
            if (count == Data.Over.Count || Data.Over[count++] != at.sceneObject)
                return false;
        return count == Data.Over.Count;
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
        bool isSamePlace = Vector2.Distance(Data.position, Data.pressPosition) < system.PixelsToDrag;
        Data.pressPosition = Data.position;
        Data.pressHit = Data.hit;
        EventSystem.NotePress(button, Data.hit);
        // A press anywhere else ends the use of the selected object.
        if (system.selected is { } selected && EventSystem.FindHandler(target, EventKind.Select) != selected)
            system.selected = null;

        Data.clicked = EventSystem.FindHandler(target, EventKind.PointerClick);
        Data.dragged = EventSystem.FindHandler(target, EventKind.Drag);
        Data.pressed = EventSystem.FindHandler(target, EventKind.PointerDown) ?? Data.clicked;
        bool isRepeated = isSamePlace && Data.clicked == Data.LastClicked && Data.time - Data.LastClickTime < DoubleClickTime;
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
            float way = Vector2.Distance(Data.position, Data.pressPosition);
            if (Data.useDragThreshold && way < EventSystem.current.PixelsToDrag)
                return;
            Data.dragging = true;
            EventSystem.Send(Data.dragged, EventKind.BeginDrag, Data);
        }
        if (Data.pressed != Data.dragged)
            TakePressAway();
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
            // What was dragged may have been destroyed on the way.
            if (Data.dragging && Data.dragged.Exists())
                EventSystem.SendUpwards(target, EventKind.Drop, Data);
        }
        if (Data.dragging)
            EventSystem.Send(Data.dragged, EventKind.EndDrag, Data);
        Forget();
    }

    /// <inheritdoc cref="EventSystem.ForgetPress"/>
    public void ForgetPress(Transform changed)
    {
        if (Data.clicked.Exists() && Data.clicked.transform.IsChildOf(changed))
            Data.eligibleForClick = false;
    }

    /// <summary>The system has taken the finger away: nothing is clicked, and nothing dropped.</summary>
    public void Cancel()
    {
        if (!IsPressed)
            return;
        IsPressed = false;
        TakePressAway();
        if (Data.dragging)
            EventSystem.Send(Data.dragged, EventKind.EndDrag, Data);
        Forget();
    }

    void TakePressAway()
    {
        Data.eligibleForClick = false;
        SceneObject? pressed = Data.pressed;
        (Data.pressed, Data.clicked) = (null, null);
        EventSystem.Send(pressed, EventKind.PointerUp, Data);
    }

    void Forget()
    {
        Data.eligibleForClick = Data.dragging = false;
        (Data.pressed, Data.clicked, Data.dragged) = (null, null, null);
    }
}
