using AK.Wwise;
using Engine.Events;

namespace Engine.UI;

/// <summary>
/// The standard touch target of the game. It reports all pointer and keyboard events, double clicks and long presses to scripts.
/// Drags also move the scroll view around the trigger, and events can be passed on to the next object under the pointer.
/// </summary>
[ScriptApi]
public sealed partial class UITrigger
    : VoskSelectable,
        IPointerClickHandler,
        IInitializePotentialDragHandler,
        IBeginDragHandler,
        IDragHandler,
        IEndDragHandler,
        IDropHandler,
        IScrollHandler,
        IUpdateSelectedHandler,
        ISubmitHandler,
        ICancelHandler,
        IPendingActionHandler
{
    public UITriggerEvent onEnter = new();
    public UITriggerEvent onExit = new();
    public UITriggerEvent onPointerUp = new();
    public UITriggerEvent onPointerDown = new();
    public UITriggerEvent onClick = new();
    public UITriggerEvent onInitDrag = new();
    public UITriggerEvent onBeginDrag = new();
    public UITriggerEvent onDrag = new();
    public UITriggerEvent onEndDrag = new();
    public UITriggerEvent onDrop = new();
    public UITriggerEvent onScroll = new();
    public UITriggerEvent onSelect = new();
    public UITriggerEvent onDeSelect = new();
    public UITriggerEvent onUpdateSelected = new();
    public UITriggerEvent onMove = new();
    public UITriggerEvent onSubmit = new();
    public UITriggerEvent onCancel = new();
    public UITriggerEvent onDoubleClick = new();

    /// <summary>Raised once for each press that lasts for <see cref="longPointerDownTime"/>.</summary>
    public UITriggerEvent onLongPointerDown = new();

    /// <summary>
    /// Raised repeatedly while the trigger is pressed, every <see cref="longPointerDownContinueTime"/> seconds.
    /// </summary>
    public UITriggerEvent onLongPointerContinueDown = new();

    /// <summary>The scroll view around the trigger, which moves when the trigger is dragged.</summary>
    [NotStored]
    public ScrollView? scrollView;

    /// <summary>The last pointer event, which all listeners receive.</summary>
    PointerEventData? lastEventData;
    UIWwiseEvent? soundEvent;

    /// <summary>
    /// The pointers whose entry or press was reported to the listeners, and whose exit or release must still be reported.
    /// </summary>
    readonly List<PointerEventData> enteredPointers = [];
    readonly List<PointerEventData> pressedPointers = [];

    bool IsUsable => IsActive() && IsInteractable();

    public void FindParentScrollRect() =>
        scrollView = transform.parent.Exists() ? transform.parent.sceneObject.GetComponentInParent<ScrollView>() : null;

    /// <summary>Removes all listeners that were added at run time. Listeners that are stored in files stay.</summary>
    public void RemoveAll()
    {
        foreach (
            UITriggerEvent triggerEvent in (UITriggerEvent[])
                [
                    .. (UITriggerEvent[])[onEnter, onExit, onPointerUp, onPointerDown, onClick, onInitDrag, onBeginDrag, onDrag],
                    .. (UITriggerEvent[])[onEndDrag, onDrop, onScroll, onSelect, onDeSelect, onUpdateSelected, onMove, onSubmit],
                    .. (UITriggerEvent[])[onCancel, onDoubleClick, onLongPointerDown, onLongPointerContinueDown],
                ]
        )
            triggerEvent.Clear();
    }

    public override void OnCreate()
    {
        soundEvent = GetComponent<UIWwiseEvent>();
        base.OnCreate();
        FindParentScrollRect();
    }

    public override void OnParentChanged()
    {
        base.OnParentChanged();
        FindParentScrollRect();
    }

    public override void Update()
    {
        CheckClick();
        CheckLongPress();
    }

    public override void OnDisable()
    {
        EndDrags();
        SendEnd(ref pressReceiver, EventKind.PointerUp);
        SendEnd(ref enterReceiver, EventKind.PointerExit);
        lastClickedObject = null;
        isPointerDown = false;
        base.OnDisable();
    }

    public override void OnPointerEnter(PointerEventData eventData)
    {
        base.OnPointerEnter(eventData);
        lastEventData = eventData;
        enterReceiver = ReportStart(enteredPointers, onEnter, EventKind.PointerEnter);
    }

    public override void OnPointerExit(PointerEventData eventData)
    {
        base.OnPointerExit(eventData);
        lastEventData = eventData;
        SendEnd(ref enterReceiver, EventKind.PointerExit, ReportEnd(enteredPointers, onExit, EventKind.PointerExit));
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        lastEventData = eventData;
        isPointerDown = true;
        pressStartTime = lastContinueTime = EventTime;
        pressReceiver = ReportStart(pressedPointers, onPointerDown, EventKind.PointerDown);
    }

    public override void OnPointerUp(PointerEventData eventData)
    {
        base.OnPointerUp(eventData);
        lastEventData = eventData;
        isPointerDown = false;
        SendEnd(ref pressReceiver, EventKind.PointerUp, ReportEnd(pressedPointers, onPointerUp, EventKind.PointerUp));
    }

    public void OnPointerClick(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        lastEventData = eventData;
        HandlePress();
    }

    public void OnDrop(PointerEventData eventData)
    {
        lastEventData = eventData;
        Notify(onDrop, EventKind.Drop);
    }

    public void OnScroll(PointerEventData eventData)
    {
        lastEventData = eventData;
        // The mouse wheel also scrolls a list while the pointer is over a trigger in it.
        SendToScrollView(EventKind.Scroll);
        Notify(onScroll, EventKind.Scroll);
    }

    public override void OnSelect(EventData eventData) => onSelect.Invoke(lastEventData);

    public override void OnDeselect(EventData eventData) => onDeSelect.Invoke(lastEventData);

    public void OnUpdateSelected(EventData eventData)
    {
        if (IsUsable)
            onUpdateSelected.Invoke(lastEventData);
    }

    public override void OnMove(MoveEventData eventData)
    {
        base.OnMove(eventData);
        onMove.Invoke(lastEventData);
    }

    public void OnSubmit(EventData eventData)
    {
        if (!IsUsable)
            return;
        onSubmit.Invoke(lastEventData);
        FlashPressedState();
    }

    public void OnCancel(EventData eventData)
    {
        if (IsUsable)
            onCancel.Invoke(lastEventData);
    }

    bool IPendingActionHandler.IsWaitingFor(EventKind end) =>
        end == EventKind.PointerUp && pressedPointers.Count > 0 || end == EventKind.PointerExit && enteredPointers.Count > 0;

    SceneObject? ReportStart(List<PointerEventData> pointers, UITriggerEvent listeners, EventKind kind)
    {
        if (IsUsable)
            pointers.Add(lastEventData!);
        return Notify(listeners, kind);
    }

    /// <summary>
    /// Reports the end of an action if its start was reported, even if the trigger was disabled in the meantime.
    /// </summary>
    SceneObject? ReportEnd(List<PointerEventData> pointers, UITriggerEvent listeners, EventKind kind)
    {
        if (pointers.Remove(lastEventData!) && !IsUsable)
            listeners.Invoke(lastEventData);
        return Notify(listeners, kind);
    }

    /// <summary>Calls the listeners and passes the event on. Returns the object that received it, or null.</summary>
    SceneObject? Notify(UITriggerEvent listeners, EventKind kind)
    {
        if (!IsUsable)
            return null;
        listeners.Invoke(lastEventData);
        return listeners.count != 0 ? PassRaycast(kind) : null;
    }
}
