/*
 * Writes each event that an element receives to a list as the name of the element and the event,
 * such as "a down". The handlers all go through Record, which adds the entry and then calls an
 * optional callback, where a test can inspect the event data or react. The list is shared by all
 * recorders, so it shows the order of events across elements.
 */
using Engine.Events;
using Engine.UI;

namespace UITests;

/// <summary>An element that records the events that it receives.</summary>
sealed class EventRecorder
    : Graphic,
        ISelectiveHandler,
        IPointerEnterHandler,
        IPointerExitHandler,
        IPointerDownHandler,
        IPointerUpHandler,
        IPointerClickHandler,
        IBeginDragHandler,
        IDragHandler,
        IEndDragHandler,
        IDropHandler,
        IScrollHandler,
        ISelectHandler,
        IDeselectHandler,
        IMoveHandler,
        ISubmitHandler
{
    /// <summary>
    /// Nothing here empties the list, so entries stay until a test clears it.
    /// </summary>
    public static readonly List<string> Events = [];

    /// <summary>
    /// Kinds that this element declines through Handles. It is empty at first, so the element
    /// accepts everything.
    /// </summary>
    public HashSet<EventKind> IgnoredKinds = [];
    public Action<string, EventData>? OnEvent;

    public bool Handles(EventKind kind) => !IgnoredKinds.Contains(kind);

    public void OnPointerEnter(PointerEventData eventData) => Record("enter", eventData);

    public void OnPointerExit(PointerEventData eventData) => Record("exit", eventData);

    public void OnPointerDown(PointerEventData eventData) => Record("down", eventData);

    public void OnPointerUp(PointerEventData eventData) => Record("up", eventData);

    /// <summary>
    /// The count is part of the name, so a double click ends with "click2".
    /// </summary>
    public void OnPointerClick(PointerEventData eventData) => Record($"click{eventData.clickCount}", eventData);

    public void OnBeginDrag(PointerEventData eventData) => Record("begin", eventData);

    public void OnDrag(PointerEventData eventData) => Record("drag", eventData);

    public void OnEndDrag(PointerEventData eventData) => Record("end", eventData);

    public void OnDrop(PointerEventData eventData) => Record("drop", eventData);

    public void OnScroll(PointerEventData eventData) => Record("scroll", eventData);

    public void OnSelect(EventData eventData) => Record("select", eventData);

    public void OnDeselect(EventData eventData) => Record("deselect", eventData);

    public void OnMove(MoveEventData eventData) => Record("move", eventData);

    public void OnSubmit(EventData eventData) => Record("submit", eventData);

    void Record(string eventName, EventData eventData)
    {
        Events.Add($"{name} {eventName}");
        // Runs after the entry is added, so events that the callback causes are listed after their
        // cause.
        OnEvent?.Invoke(eventName, eventData);
    }
}
