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
    SceneObject? enterReceiver;

    /// <summary>The object that a press was passed on to.</summary>
    SceneObject? pressReceiver;

    /// <summary>The object that has taken over a drag.</summary>
    SceneObject? dragReceiver;
    RaycastResult receiverHit;
    EventKind? lastPassedEvent;

    /// <summary>
    /// The number of drags, one for each finger, whose start was reported to the listeners but whose end was not.
    /// </summary>
    int activeDragCount;

    /// <summary>Whether an event is being passed on. The trigger must not receive the same event again.</summary>
    bool hasPassedEvent;

    /// <summary>Gets or sets whether the last event that was passed on has reached another object.</summary>
    public bool HasNotifiedNext { get; set; }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        lastEventData = eventData;
        // A touch stops a list that is scrolling.
        SendToScrollView(EventKind.InitializePotentialDrag);
        Notify(onInitDrag, EventKind.InitializePotentialDrag);
    }

    public void OnBeginDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        lastClickedObject = null;
        lastEventData = eventData;
        if (!IsUsable)
            return;
        SendToScrollView(EventKind.BeginDrag);
        // Scrolling a list slowly is not a long press of an entry.
        if (scrollView?.drag == eventData)
            isPointerDown = false;
        activeDragCount++;
        onBeginDrag.Invoke(eventData);
        if (!isClickByDrag)
            eventData.eligibleForClick = false;
        if (activeDragCount > 0 && onBeginDrag.count != 0 && PassRaycast(EventKind.BeginDrag) is { } next)
            dragReceiver = next;
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        lastEventData = eventData;
        if (activeDragCount == 0 || !IsUsable)
            return;
        SendToScrollView(EventKind.Drag);
        Notify(onDrag, EventKind.Drag);
    }

    public void OnEndDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        lastEventData = eventData;
        // Report the end even if the trigger was disabled in the meantime. Otherwise the list would wait for it forever.
        SendToScrollView(EventKind.EndDrag);
        SceneObject? receiver = dragReceiver;
        dragReceiver = null;
        bool isUsable = IsUsable;
        ReportEnd();
        if (isUsable && receiver is null && onEndDrag.count != 0)
            PassRaycast(EventKind.EndDrag);
        // The object that has taken over the drag must be notified of its end, even if the trigger was disabled.
        EventSystem.SendUpwards(receiver, EventKind.EndDrag, eventData);
    }

    /// <summary>Reports the end of a drag once, even if the trigger was disabled in the meantime.</summary>
    void ReportEnd()
    {
        if (activeDragCount == 0)
            return;
        activeDragCount--;
        onEndDrag.Invoke(lastEventData);
    }

    void SendToScrollView(EventKind kind)
    {
        // A scroll view on the same object, which a script can assign, receives the event anyway.
        if (scrollView is { horizontal: true } or { vertical: true } && scrollView.sceneObject != sceneObject)
            EventSystem.Send(scrollView.sceneObject, kind, lastEventData);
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
        lastPassedEvent = kind;
        SceneObject? next =
            dragReceiver.Exists() && kind == EventKind.Drag ? EventSystem.FindHandler(dragReceiver, kind) : FindNextHandler(kind);
        HasNotifiedNext = next is not null;
        EventSystem.Send(next, kind, lastEventData);
        hasPassedEvent = false;
        return next;
    }

    /// <summary>Reports the end of an action to the object that was notified of its start, wherever the pointer is now.</summary>
    /// <param name="notifiedObject">The object that has already been notified of the end.</param>
    void SendEnd(ref SceneObject? receiver, EventKind kind, SceneObject? notifiedObject = null)
    {
        SceneObject? target = receiver;
        receiver = null;
        if (target != notifiedObject)
            EventSystem.Send(target, kind, lastEventData);
    }

    SceneObject? FindNextHandler(EventKind kind)
    {
        if (lastEventData is null)
            return null;
        SceneObject? triggerHandler = EventSystem.FindHandler(lastEventData.hit.sceneObject, kind);
        foreach (RaycastResult hit in EventSystem.current.RaycastAll(lastEventData.position))
        {
            SceneObject? handler = EventSystem.FindHandler(hit.sceneObject, kind);
            // The scroll view around the trigger has already received the event.
            if (handler is null || scrollView.Exists() && handler.GetComponent<ScrollView>() is not null)
                return null;
            if (handler == triggerHandler || handler.GetComponent<UITrigger>() is { hasPassedEvent: true })
                continue;
            receiverHit = hit;
            return handler;
        }
        return null;
    }

    /// <summary>
    /// Ends the drags of a trigger that is disabled, as happens to list items that scroll out of view. The object that has taken
    /// over a drag continues it; otherwise the list does.
    /// </summary>
    void EndDrags()
    {
        while (activeDragCount > 0)
            ReportEnd();
        if (scrollView is { drag: { } drag } && drag.dragged == sceneObject)
        {
            if (dragReceiver.Exists())
                EventSystem.Send(scrollView.sceneObject, EventKind.EndDrag, drag);
            else
                drag.dragged = scrollView.sceneObject;
        }
        if (dragReceiver.Exists() && lastEventData is not null)
        {
            EventKind eventKind = EventKind.EndDrag;
            if (lastEventData.dragging)
            {
                lastEventData.dragged = lastEventData.entered = lastEventData.pressed = dragReceiver;
                lastEventData.hit = receiverHit;
                eventKind = lastPassedEvent == EventKind.BeginDrag ? EventKind.BeginDrag : EventKind.Drag;
            }
            EventSystem.Send(dragReceiver, eventKind, lastEventData);
        }
        dragReceiver = null;
        receiverHit = default;
        lastPassedEvent = null;
        hasPassedEvent = false;
    }
}
