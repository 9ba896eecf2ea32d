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
        IWaitingHandler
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
    PointerEventData? m_EventData;
    UIWwiseEvent? m_uiWwiseEvent;

    /// <summary>The pointers whose entering, or whose press, was reported to the listeners but whose end was not.</summary>
    readonly List<PointerEventData> m_Visits = [];
    readonly List<PointerEventData> m_Presses = [];

    bool IsUsable => IsActive() && IsInteractable();

    public void FindParentScrollRect() =>
        scrollView = transform.parent.Exists() ? transform.parent.sceneObject.GetComponentInParent<ScrollView>() : null;

    /// <summary>Removes all listeners from all events.</summary>
    public void RemoveAll()
    {
        foreach (
            UITriggerEvent each in (UITriggerEvent[])
                [
                    .. (UITriggerEvent[])[onEnter, onExit, onPointerUp, onPointerDown, onClick, onInitDrag, onBeginDrag, onDrag],
                    .. (UITriggerEvent[])[onEndDrag, onDrop, onScroll, onSelect, onDeSelect, onUpdateSelected, onMove, onSubmit],
                    .. (UITriggerEvent[])[onCancel, onDoubleClick, onLongPointerDown, onLongPointerContinueDown],
                ]
        )
            each.Clear();
    }

    public override void OnCreate()
    {
        m_uiWwiseEvent = GetComponent<UIWwiseEvent>();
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
        LeaveDrag();
        End(ref m_PassedPress, EventKind.PointerUp);
        End(ref m_PassedEnter, EventKind.PointerExit);
        m_LastPointerClick = null;
        m_IsPointerDown = false;
        base.OnDisable();
    }

    public override void OnPointerEnter(PointerEventData eventData)
    {
        base.OnPointerEnter(eventData);
        m_EventData = eventData;
        m_PassedEnter = TellBeginning(m_Visits, onEnter, EventKind.PointerEnter);
    }

    public override void OnPointerExit(PointerEventData eventData)
    {
        base.OnPointerExit(eventData);
        m_EventData = eventData;
        End(ref m_PassedEnter, EventKind.PointerExit, TellEnd(m_Visits, onExit, EventKind.PointerExit));
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        m_EventData = eventData;
        m_IsPointerDown = true;
        m_LastPointerDownTimes = m_LastPointerContinueDownTimes = EventTime;
        m_PassedPress = TellBeginning(m_Presses, onPointerDown, EventKind.PointerDown);
    }

    public override void OnPointerUp(PointerEventData eventData)
    {
        base.OnPointerUp(eventData);
        m_EventData = eventData;
        m_IsPointerDown = false;
        End(ref m_PassedPress, EventKind.PointerUp, TellEnd(m_Presses, onPointerUp, EventKind.PointerUp));
    }

    public void OnPointerClick(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        m_EventData = eventData;
        Press();
    }

    public void OnDrop(PointerEventData eventData)
    {
        m_EventData = eventData;
        Tell(onDrop, EventKind.Drop);
    }

    public void OnScroll(PointerEventData eventData)
    {
        m_EventData = eventData;
        // The mouse wheel also scrolls a list while the pointer is over a trigger in it.
        TellScrollView(EventKind.Scroll);
        Tell(onScroll, EventKind.Scroll);
    }

    public override void OnSelect(EventData eventData) => onSelect.Invoke(m_EventData);

    public override void OnDeselect(EventData eventData) => onDeSelect.Invoke(m_EventData);

    public void OnUpdateSelected(EventData eventData)
    {
        if (IsUsable)
            onUpdateSelected.Invoke(m_EventData);
    }

    public override void OnMove(MoveEventData eventData)
    {
        base.OnMove(eventData);
        onMove.Invoke(m_EventData);
    }

    public void OnSubmit(EventData eventData)
    {
        if (!IsUsable)
            return;
        onSubmit.Invoke(m_EventData);
        ShowPress();
    }

    public void OnCancel(EventData eventData)
    {
        if (IsUsable)
            onCancel.Invoke(m_EventData);
    }

    bool IWaitingHandler.WaitsFor(EventKind end) =>
        end == EventKind.PointerUp && m_Presses.Count > 0 || end == EventKind.PointerExit && m_Visits.Count > 0;

    SceneObject? TellBeginning(List<PointerEventData> begun, UITriggerEvent listeners, EventKind kind)
    {
        if (IsUsable)
            begun.Add(m_EventData!);
        return Tell(listeners, kind);
    }

    /// <summary>
    /// Reports the end of an action if its start was reported, even if the trigger was disabled in the meantime.
    /// </summary>
    SceneObject? TellEnd(List<PointerEventData> begun, UITriggerEvent listeners, EventKind kind)
    {
        if (begun.Remove(m_EventData!) && !IsUsable)
            listeners.Invoke(m_EventData);
        return Tell(listeners, kind);
    }

    /// <summary>Calls the listeners and passes the event on. Returns the object that received it, or null.</summary>
    SceneObject? Tell(UITriggerEvent listeners, EventKind kind)
    {
        if (!IsUsable)
            return null;
        listeners.Invoke(m_EventData);
        return listeners.count != 0 ? PassRaycast(kind) : null;
    }
}
