using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Lets scripts listen to the events of an object without a handler class. It handles only the events for which it has entries.
/// </summary>
[ScriptApi]
public sealed class EventTrigger
    : UIComponent,
        IChoosyHandler,
        IWaitingHandler,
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
    readonly List<(EventKind End, PointerEventData Pointer)> begun = [];

    public void OnPointerEnter(PointerEventData eventData) => Begin(EventKind.PointerEnter, EventKind.PointerExit, eventData);

    public void OnPointerExit(PointerEventData eventData) => End(EventKind.PointerExit, eventData);

    public void OnPointerDown(PointerEventData eventData) => Begin(EventKind.PointerDown, EventKind.PointerUp, eventData);

    public void OnPointerUp(PointerEventData eventData) => End(EventKind.PointerUp, eventData);

    public void OnPointerClick(PointerEventData eventData) => Call(EventKind.PointerClick, eventData);

    public void OnInitializePotentialDrag(PointerEventData eventData) => Call(EventKind.InitializePotentialDrag, eventData);

    public void OnBeginDrag(PointerEventData eventData) => Begin(EventKind.BeginDrag, EventKind.EndDrag, eventData);

    public void OnDrag(PointerEventData eventData) => Call(EventKind.Drag, eventData);

    public void OnEndDrag(PointerEventData eventData) => End(EventKind.EndDrag, eventData);

    public void OnDrop(PointerEventData eventData) => Call(EventKind.Drop, eventData);

    public void OnScroll(PointerEventData eventData) => Call(EventKind.Scroll, eventData);

    public void OnSelect(EventData eventData) => Call(EventKind.Select, eventData);

    public void OnDeselect(EventData eventData) => Call(EventKind.Deselect, eventData);

    public void OnUpdateSelected(EventData eventData) => Call(EventKind.UpdateSelected, eventData);

    public void OnMove(MoveEventData eventData) => Call(EventKind.Move, eventData);

    public void OnSubmit(EventData eventData) => Call(EventKind.Submit, eventData);

    public void OnCancel(EventData eventData) => Call(EventKind.Cancel, eventData);

    bool IChoosyHandler.Handles(EventKind kind) =>
        Has(kind)
        || kind switch
        {
            // To receive the release, a component must handle the press. To receive the start and end of a drag, it must handle
            // drags.
            EventKind.PointerDown => Has(EventKind.PointerUp),
            EventKind.Drag => Has(EventKind.BeginDrag) || Has(EventKind.EndDrag),
            _ => false,
        };

    bool IWaitingHandler.WaitsFor(EventKind end) => begun.Exists(one => one.End == end);

    bool Has(EventKind kind)
    {
        foreach (TriggerEntry entry in triggers)
            if (entry.kind == kind)
                return true;
        return false;
    }

    void Begin(EventKind kind, EventKind end, PointerEventData eventData)
    {
        begun.Add((end, eventData));
        Call(kind, eventData);
    }

    void End(EventKind kind, PointerEventData eventData)
    {
        begun.Remove((kind, eventData));
        Call(kind, eventData);
    }

    void Call(EventKind kind, EventData eventData)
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
