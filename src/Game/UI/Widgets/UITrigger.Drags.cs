using Engine.Events;

namespace Engine.UI;

// Handles drags, and passes events on to other objects.
public sealed partial class UITrigger
{
    /// <summary>Whether events that the trigger handles are also sent to the next object under the pointer.</summary>
    public bool isNotifyNext;

    /// <summary>Whether a press still counts as a click after the pointer was dragged.</summary>
    public bool isClickByDrag;

    /// <summary>The object behind the trigger that was notified when the pointer entered.</summary>
    SceneObject? m_PassedEnter;

    /// <summary>The object that a press was passed on to.</summary>
    SceneObject? m_PassedPress;

    /// <summary>The object that has taken over a drag.</summary>
    SceneObject? m_PassedDragHandle;
    RaycastResult m_PassedRaycast;
    EventKind? m_EventFunctionType;

    /// <summary>
    /// The number of drags, one for each finger, whose start was reported to the listeners but whose end was not.
    /// </summary>
    int m_Drags;

    /// <summary>Whether an event is being passed on. The trigger must not receive the same event again.</summary>
    bool hasPassedEvent;

    /// <summary>Gets or sets whether the last event that was passed on has reached another object.</summary>
    public bool HasNotifiedNext { get; set; }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        m_EventData = eventData;
        // A touch stops a list that is scrolling.
        TellScrollView(EventKind.InitializePotentialDrag);
        Tell(onInitDrag, EventKind.InitializePotentialDrag);
    }

    public void OnBeginDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        m_LastPointerClick = null;
        m_EventData = eventData;
        if (!IsUsable)
            return;
        TellScrollView(EventKind.BeginDrag);
        // Scrolling a list slowly is not a long press of an entry.
        if (scrollView?.drag == eventData)
            m_IsPointerDown = false;
        m_Drags++;
        onBeginDrag.Invoke(eventData);
        if (!isClickByDrag)
            eventData.eligibleForClick = false;
        if (m_Drags > 0 && onBeginDrag.count != 0 && PassRaycast(EventKind.BeginDrag) is { } next)
            m_PassedDragHandle = next;
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        m_EventData = eventData;
        if (m_Drags == 0 || !IsUsable)
            return;
        TellScrollView(EventKind.Drag);
        Tell(onDrag, EventKind.Drag);
    }

    public void OnEndDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        m_EventData = eventData;
        // Report the end even if the trigger was disabled in the meantime. Otherwise the list would wait for it forever.
        TellScrollView(EventKind.EndDrag);
        SceneObject? taker = m_PassedDragHandle;
        m_PassedDragHandle = null;
        bool isUsable = IsUsable;
        TellEnd();
        if (isUsable && taker is null && onEndDrag.count != 0)
            PassRaycast(EventKind.EndDrag);
        // The object that has taken over the drag must be notified of its end, even if the trigger was disabled.
        EventSystem.SendUpwards(taker, EventKind.EndDrag, eventData);
    }

    /// <summary>Reports the end of a drag once, even if the trigger was disabled in the meantime.</summary>
    void TellEnd()
    {
        if (m_Drags == 0)
            return;
        m_Drags--;
        onEndDrag.Invoke(m_EventData);
    }

    void TellScrollView(EventKind kind)
    {
        // A scroll view on the same object, which a script can assign, receives the event anyway.
        if (scrollView is { horizontal: true } or { vertical: true } && scrollView.sceneObject != sceneObject)
            EventSystem.Send(scrollView.sceneObject, kind, m_EventData);
    }

    /// <summary>Passes an event on if <see cref="isNotifyNext"/> is set. Returns the object that received it, or null.</summary>
    SceneObject? PassRaycast(EventKind kind)
    {
        if (!isNotifyNext || !this.Exists())
            return null;
        HasNotifiedNext = false;
        if (hasPassedEvent)
            return null;
        hasPassedEvent = true;
        m_EventFunctionType = kind;
        SceneObject? next =
            m_PassedDragHandle.Exists() && kind == EventKind.Drag
                ? EventSystem.FindHandler(m_PassedDragHandle, kind)
                : FindNextHandler(kind);
        HasNotifiedNext = next is not null;
        EventSystem.Send(next, kind, m_EventData);
        hasPassedEvent = false;
        return next;
    }

    /// <summary>Reports the end of an action to the object that was notified of its start, wherever the pointer is now.</summary>
    /// <param name="told">The object that has already been notified of the end.</param>
    void End(ref SceneObject? taker, EventKind kind, SceneObject? told = null)
    {
        SceneObject? waiting = taker;
        taker = null;
        if (waiting != told)
            EventSystem.Send(waiting, kind, m_EventData);
    }

    SceneObject? FindNextHandler(EventKind kind)
    {
        if (m_EventData is null)
            return null;
        SceneObject? own = EventSystem.FindHandler(m_EventData.hit.sceneObject, kind);
        foreach (RaycastResult hit in EventSystem.current.RaycastAll(m_EventData.position))
        {
            SceneObject? handler = EventSystem.FindHandler(hit.sceneObject, kind);
            // The scroll view around the trigger has already received the event.
            if (handler is null || scrollView.Exists() && handler.GetComponent<ScrollView>() is not null)
                return null;
            if (handler == own || handler.GetComponent<UITrigger>() is { hasPassedEvent: true })
                continue;
            m_PassedRaycast = hit;
            return handler;
        }
        return null;
    }

    /// <summary>
    /// Ends the drags of a trigger that is disabled, as happens to list items that scroll out of view. The object that has taken
    /// over a drag continues it; otherwise the list does.
    /// </summary>
    void LeaveDrag()
    {
        while (m_Drags > 0)
            TellEnd();
        if (scrollView is { drag: { } drag } && drag.dragged == sceneObject)
        {
            if (m_PassedDragHandle.Exists())
                EventSystem.Send(scrollView.sceneObject, EventKind.EndDrag, drag);
            else
                drag.dragged = scrollView.sceneObject;
        }
        if (m_PassedDragHandle.Exists() && m_EventData is not null)
        {
            EventKind next = EventKind.EndDrag;
            if (m_EventData.dragging)
            {
                m_EventData.dragged = m_EventData.entered = m_EventData.pressed = m_PassedDragHandle;
                m_EventData.hit = m_PassedRaycast;
                next = m_EventFunctionType == EventKind.BeginDrag ? EventKind.BeginDrag : EventKind.Drag;
            }
            EventSystem.Send(m_PassedDragHandle, next, m_EventData);
        }
        m_PassedDragHandle = null;
        m_PassedRaycast = default;
        m_EventFunctionType = null;
        hasPassedEvent = false;
    }
}
