using Engine.UI;

namespace Engine.Events;

/// <summary>Lets others hear of what happens to its object, without a class for it. It handles only what it has entries for.</summary>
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
    /// <summary>There may be several for one kind.</summary>
    public List<TriggerEntry> triggers = [];

    /// <summary>What has begun here and is not over yet, by the kind of event that ends it.</summary>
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
            // Only what can be pressed hears of the release, and what can be dragged of the beginning and the end of that.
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

/// <summary>One kind of event, and who hears of it.</summary>
[ScriptApi]
[Stored]
public sealed class TriggerEntry
{
    public EventKind kind;
    public TriggerEvent callback = new();
}

/// <summary>Brings along what happened.</summary>
[ScriptApi]
public sealed class TriggerEvent : EngineEvent<EventData>;
