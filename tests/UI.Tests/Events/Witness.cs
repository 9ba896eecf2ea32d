/*
 * Records received events as text, so that tests can compare them in order. The event system asks
 * Handles whether the element wants a kind of event, and the handler methods pass a short word to
 * Note, which writes the line and then runs the reaction of the test, if there is one.
 */
using Engine.Events;
using Engine.UI;

namespace UITests;

/// <summary>An element that records the events that it receives.</summary>
sealed class Witness
    : Graphic,
        IChoosyHandler,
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
    /// Shared by all witnesses, so that the order of events between elements is visible. Tests have
    /// to clear it.
    /// </summary>
    public static readonly List<string> Seen = [];

    /// <summary>
    /// The handler methods do not check this set. Only Handles does, and an empty set accepts
    /// everything.
    /// </summary>
    public HashSet<EventKind> Deaf = [];
    public Action<string, EventData>? Answer;

    public bool Handles(EventKind kind) => !Deaf.Contains(kind);

    public void OnPointerEnter(PointerEventData eventData) => Note("enter", eventData);

    public void OnPointerExit(PointerEventData eventData) => Note("exit", eventData);

    public void OnPointerDown(PointerEventData eventData) => Note("down", eventData);

    public void OnPointerUp(PointerEventData eventData) => Note("up", eventData);

    /// <summary>
    /// The count is part of the word, so a double click ends with "click2".
    /// </summary>
    public void OnPointerClick(PointerEventData eventData) => Note($"click{eventData.clickCount}", eventData);

    public void OnBeginDrag(PointerEventData eventData) => Note("begin", eventData);

    public void OnDrag(PointerEventData eventData) => Note("drag", eventData);

    public void OnEndDrag(PointerEventData eventData) => Note("end", eventData);

    public void OnDrop(PointerEventData eventData) => Note("drop", eventData);

    public void OnScroll(PointerEventData eventData) => Note("scroll", eventData);

    public void OnSelect(EventData eventData) => Note("select", eventData);

    public void OnDeselect(EventData eventData) => Note("deselect", eventData);

    public void OnMove(MoveEventData eventData) => Note("move", eventData);

    public void OnSubmit(EventData eventData) => Note("submit", eventData);

    /// <summary>
    /// The line is added first, so it remains even if Answer throws or destroys this element.
    /// </summary>
    void Note(string what, EventData eventData)
    {
        Seen.Add($"{name} {what}");
        Answer?.Invoke(what, eventData);
    }
}
