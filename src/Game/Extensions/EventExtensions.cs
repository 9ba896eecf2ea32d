using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskPallad;

/// <summary>Lets scripts listen to the events of an object.</summary>
public static class EventTriggerExtension
{
    public static bool AddTrigger(this EventTrigger trigger, EventKind info, Action<EventData> click)
    {
        var entry = new TriggerEntry { kind = info };
        entry.callback.AddListener(click);
        trigger.triggers.Add(entry);
        return true;
    }

    public static bool RemoveAll(this EventTrigger trigger)
    {
        trigger.triggers.Clear();
        return true;
    }
}

/// <summary>Lets scripts listen to clicks on a text field.</summary>
public static class InputFieldExtension
{
    public static void AddTriggerListener(this InputField field, Action<EventData> click) =>
        field.GetOrAddComponent<EventTrigger>().AddTrigger(EventKind.PointerClick, click);

    public static bool RemoveTriggerListener(this InputField field)
    {
        field.GetComponent<EventTrigger>()?.RemoveAll();
        return true;
    }
}

/// <summary>
/// Finds the handler of pointer events, which is the object itself or its nearest parent with a handler, and sends events to
/// objects. The Execute methods return false if the object does not handle the event.
/// </summary>
public static class ExecuteEventsExtension
{
    public static SceneObject? GetClickEventHandler(this SceneObject root) =>
        EventSystem.FindHandler(root, EventKind.PointerClick);

    public static SceneObject? GetBeginDragEventHandler(this SceneObject root) =>
        EventSystem.FindHandler(root, EventKind.BeginDrag);

    public static SceneObject? GetDragEventHandler(this SceneObject root) => EventSystem.FindHandler(root, EventKind.Drag);

    public static SceneObject? GetEndDragEventHandler(this SceneObject root) => EventSystem.FindHandler(root, EventKind.EndDrag);

    public static bool ExecuteClick(this SceneObject target, PointerEventData eventData) =>
        EventSystem.Send(target, EventKind.PointerClick, eventData);

    public static bool ExecuteBeginDrag(this SceneObject target, PointerEventData eventData) =>
        EventSystem.Send(target, EventKind.BeginDrag, eventData);

    public static bool ExecuteDrag(this SceneObject target, PointerEventData eventData) =>
        EventSystem.Send(target, EventKind.Drag, eventData);

    public static bool ExecuteEndDrag(this SceneObject target, PointerEventData eventData) =>
        EventSystem.Send(target, EventKind.EndDrag, eventData);
}
