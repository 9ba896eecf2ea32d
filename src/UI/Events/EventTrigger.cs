using Engine.UI;

namespace Engine.Events;

/// <summary>Lets others hear of what happens to its object, without a class for it. It handles only what it has entries for.</summary>
[ScriptApi]
public sealed class EventTrigger
    : UIComponent,
        IChoosyHandler,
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

    public void OnPointerEnter(PointerEventData eventData) => Call(EventKind.PointerEnter, eventData);

    public void OnPointerExit(PointerEventData eventData) => Call(EventKind.PointerExit, eventData);

    public void OnPointerDown(PointerEventData eventData) => Call(EventKind.PointerDown, eventData);

    public void OnPointerUp(PointerEventData eventData) => Call(EventKind.PointerUp, eventData);

    public void OnPointerClick(PointerEventData eventData) => Call(EventKind.PointerClick, eventData);

    public void OnInitializePotentialDrag(PointerEventData eventData) => Call(EventKind.InitializePotentialDrag, eventData);

    public void OnBeginDrag(PointerEventData eventData) => Call(EventKind.BeginDrag, eventData);

    public void OnDrag(PointerEventData eventData) => Call(EventKind.Drag, eventData);

    public void OnEndDrag(PointerEventData eventData) => Call(EventKind.EndDrag, eventData);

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

    bool Has(EventKind kind)
    {
        foreach (TriggerEntry entry in triggers)
            if (entry.kind == kind)
                return true;
        return false;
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
