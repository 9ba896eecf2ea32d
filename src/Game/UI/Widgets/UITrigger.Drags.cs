using Engine.Events;

namespace Engine.UI;

// Drags, and events that are passed on.
public sealed partial class UITrigger
{
    /// <summary>What the trigger handles also goes to the next object under the pointer.</summary>
    public bool isNotifyNext;

    /// <summary>A drag over the trigger still ends in a click.</summary>
    public bool isClickByDrag;

    /// <summary>The object behind the trigger that knows the pointer over it.</summary>
    SceneObject? m_PassedEnter;

    /// <summary>The one that a press was passed on to.</summary>
    SceneObject? m_PassedPress;

    /// <summary>The object that has taken a drag over.</summary>
    SceneObject? m_PassedDragHandle;
    RaycastResult m_PassedRaycast;
    EventKind? m_EventFunctionType;

    /// <summary>How many drags, one for each finger, listeners have heard begin and not yet end.</summary>
    int m_Drags;

    /// <summary>Something is being passed on: it must not come back.</summary>
    bool hasPassedEvent;

    /// <summary>What was passed on last has reached another object.</summary>
    public bool HasNotifiedNext { get; set; }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        m_EventData = eventData;
        // A list that moves is stopped by the touch.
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
        // Who scrolls a list slowly does not mean to press one of its entries for long.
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
        // Also when the trigger has been switched off since: the list must not wait for the end for ever.
        TellScrollView(EventKind.EndDrag);
        SceneObject? taker = m_PassedDragHandle;
        m_PassedDragHandle = null;
        bool isUsable = IsUsable;
        TellEnd();
        if (isUsable && taker is null && onEndDrag.count != 0)
            PassRaycast(EventKind.EndDrag);
        // Who has taken the drag over waits for its end, whatever has become of the trigger.
        EventSystem.SendUpwards(taker, EventKind.EndDrag, eventData);
    }

    /// <summary>A drag that has begun ends once, whatever has become of the trigger meanwhile.</summary>
    void TellEnd()
    {
        if (m_Drags == 0)
            return;
        m_Drags--;
        onEndDrag.Invoke(m_EventData);
    }

    void TellScrollView(EventKind kind)
    {
        // One beside the trigger, which a script can set, hears of it anyway.
        if (scrollView is { horizontal: true } or { vertical: true } && scrollView.sceneObject != sceneObject)
            EventSystem.Send(scrollView.sceneObject, kind, m_EventData);
    }

    /// <summary>Passes an event on, if the trigger does so, and tells who has got it.</summary>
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

    /// <summary>Who has heard of a beginning hears of the end as well, wherever the pointer is by then.</summary>
    /// <param name="told">Knows it already.</param>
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
            // The list around the trigger has its share already.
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
    /// The trigger goes away in the middle of a drag, as the entries of a list do that come out of sight: who has taken it over goes on
    /// with it alone, else the list does.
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
