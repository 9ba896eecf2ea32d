using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Lets scripts listen to the events of an object without a handler class. It handles only the events for which it has entries,
/// and the presses and drags to which these events belong.
/// </summary>
[ScriptApi]
public sealed class EventTrigger
    : UIComponent,
        ISelectiveHandler,
        IPendingActionHandler,
        IPointerEnterHandler,
        IPointerExitHandler,
        IPointerDownHandler,
        IPointerUpHandler,
        IPointerClickHandler,
        IInitializePotentialDragHandler,
        IBeginDragHandler,
        IDragHandler,
        IEndDragHandler,
        IDropHandler,
        IScrollHandler,
        ISelectHandler,
        IDeselectHandler,
        IUpdateSelectedHandler,
        IMoveHandler,
        ISubmitHandler,
        ICancelHandler
{
    /// <summary>The entries. Several entries can have the same type.</summary>
    public List<TriggerEntry> triggers = [];

    /// <summary>
    /// The actions that have started on the object and not ended yet, with the type of the event that ends them.
    /// </summary>
    readonly List<(EventKind End, PointerEventData Pointer)> activeActions = [];

    public void OnPointerEnter(PointerEventData eventData) =>
        StartAction(EventKind.PointerEnter, EventKind.PointerExit, eventData);

    public void OnPointerExit(PointerEventData eventData) => EndAction(EventKind.PointerExit, eventData);

    public void OnPointerDown(PointerEventData eventData) => StartAction(EventKind.PointerDown, EventKind.PointerUp, eventData);

    public void OnPointerUp(PointerEventData eventData) => EndAction(EventKind.PointerUp, eventData);

    public void OnPointerClick(PointerEventData eventData) => InvokeTriggers(EventKind.PointerClick, eventData);

    public void OnInitializePotentialDrag(PointerEventData eventData) =>
        InvokeTriggers(EventKind.InitializePotentialDrag, eventData);

    public void OnBeginDrag(PointerEventData eventData) => StartAction(EventKind.BeginDrag, EventKind.EndDrag, eventData);

    public void OnDrag(PointerEventData eventData) => InvokeTriggers(EventKind.Drag, eventData);

    public void OnEndDrag(PointerEventData eventData) => EndAction(EventKind.EndDrag, eventData);

    public void OnDrop(PointerEventData eventData) => InvokeTriggers(EventKind.Drop, eventData);

    public void OnScroll(PointerEventData eventData) => InvokeTriggers(EventKind.Scroll, eventData);

    public void OnSelect(EventData eventData) => InvokeTriggers(EventKind.Select, eventData);

    public void OnDeselect(EventData eventData) => InvokeTriggers(EventKind.Deselect, eventData);

    public void OnUpdateSelected(EventData eventData) => InvokeTriggers(EventKind.UpdateSelected, eventData);

    public void OnMove(MoveEventData eventData) => InvokeTriggers(EventKind.Move, eventData);

    public void OnSubmit(EventData eventData) => InvokeTriggers(EventKind.Submit, eventData);

    public void OnCancel(EventData eventData) => InvokeTriggers(EventKind.Cancel, eventData);

    bool ISelectiveHandler.Handles(EventKind kind) =>
        HasTrigger(kind)
        || kind switch
        {
            // To receive the release, a component must handle the press. To receive the start and end of a drag, it must handle
            // drags.
            EventKind.PointerDown => HasTrigger(EventKind.PointerUp),
            EventKind.Drag => HasTrigger(EventKind.BeginDrag) || HasTrigger(EventKind.EndDrag),
            _ => false,
        };

    bool IPendingActionHandler.IsWaitingFor(EventKind end) => activeActions.Exists(one => one.End == end);

    bool HasTrigger(EventKind kind)
    {
        foreach (TriggerEntry entry in triggers)
            if (entry.kind == kind)
                return true;
        return false;
    }

    void StartAction(EventKind kind, EventKind end, PointerEventData eventData)
    {
        activeActions.Add((end, eventData));
        InvokeTriggers(kind, eventData);
    }

    void EndAction(EventKind kind, PointerEventData eventData)
    {
        activeActions.Remove((kind, eventData));
        InvokeTriggers(kind, eventData);
    }

    void InvokeTriggers(EventKind kind, EventData eventData)
    {
        // Listeners may add and remove entries.
        foreach (TriggerEntry entry in triggers.ToArray())
            if (entry.kind == kind)
                entry.callback.Invoke(eventData);
    }
}

/// <summary>A type of event and its listeners.</summary>
[ScriptApi]
[Stored]
public sealed class TriggerEntry
{
    public EventKind kind;
    public TriggerEvent callback = new();
}

/// <summary>An event with the data of a UI event.</summary>
[ScriptApi]
public sealed class TriggerEvent : EngineEvent<EventData>;
