/*
 * Maps an event kind to a typed call, so that code holding just a Component and an EventKind can
 * find and invoke the matching handler method. The static constructor fills the table before the
 * class is first used. IsHandledBy asks the table entry whether the component implements the
 * interface, then checks that it is active or waiting for that kind, and lastly lets an
 * IChoosyHandler refuse. Call uses the same entry but repeats none of these checks.
 */
namespace Engine.Events;

/// <summary>Defines the handler interface for each type of event, and how it is called.</summary>
static class EventCalls
{
    /// <summary>
    /// Indexed by the value of EventKind, which runs from 0 to 16, hence 17 entries. A kind with
    /// the value 17 would need a longer array as well as its own Add call.
    /// </summary>
    static readonly EventCall[] calls = new EventCall[17];

    static EventCalls()
    {
        Add<IPointerEnterHandler, PointerEventData>(EventKind.PointerEnter, static (to, data) => to.OnPointerEnter(data));
        Add<IPointerExitHandler, PointerEventData>(EventKind.PointerExit, static (to, data) => to.OnPointerExit(data));
        Add<IPointerDownHandler, PointerEventData>(EventKind.PointerDown, static (to, data) => to.OnPointerDown(data));
        Add<IPointerUpHandler, PointerEventData>(EventKind.PointerUp, static (to, data) => to.OnPointerUp(data));
        Add<IPointerClickHandler, PointerEventData>(EventKind.PointerClick, static (to, data) => to.OnPointerClick(data));
        Add<IInitializePotentialDragHandler, PointerEventData>(
            EventKind.InitializePotentialDrag,
            static (to, data) => to.OnInitializePotentialDrag(data)
        );
        Add<IBeginDragHandler, PointerEventData>(EventKind.BeginDrag, static (to, data) => to.OnBeginDrag(data));
        Add<IDragHandler, PointerEventData>(EventKind.Drag, static (to, data) => to.OnDrag(data));
        Add<IEndDragHandler, PointerEventData>(EventKind.EndDrag, static (to, data) => to.OnEndDrag(data));
        Add<IDropHandler, PointerEventData>(EventKind.Drop, static (to, data) => to.OnDrop(data));
        Add<IScrollHandler, PointerEventData>(EventKind.Scroll, static (to, data) => to.OnScroll(data));
        Add<ISelectHandler, EventData>(EventKind.Select, static (to, data) => to.OnSelect(data));
        Add<IDeselectHandler, EventData>(EventKind.Deselect, static (to, data) => to.OnDeselect(data));
        Add<IUpdateSelectedHandler, EventData>(EventKind.UpdateSelected, static (to, data) => to.OnUpdateSelected(data));
        // Call casts the data to the type named here, so a Move event must carry MoveEventData; a
        // plain EventData throws InvalidCastException.
        Add<IMoveHandler, MoveEventData>(EventKind.Move, static (to, data) => to.OnMove(data));
        Add<ISubmitHandler, EventData>(EventKind.Submit, static (to, data) => to.OnSubmit(data));
        Add<ICancelHandler, EventData>(EventKind.Cancel, static (to, data) => to.OnCancel(data));
    }

    /// <summary>
    /// Returns whether a component handles a type of event. The component must be active, or be waiting for the end of an action
    /// that has started on it.
    /// </summary>
    public static bool IsHandledBy(Component component, EventKind kind) =>
        calls[(int)kind].Fits(component)
        && (component.isActiveAndEnabled || component is IWaitingHandler waiting && waiting.WaitsFor(kind))
        && (component is not IChoosyHandler choosy || choosy.Handles(kind));

    public static void Call(Component handler, EventKind kind, EventData? data) => calls[(int)kind].Call(handler, data);

    static void Add<THandler, TData>(EventKind kind, Action<THandler, TData> call)
        where THandler : class
        where TData : EventData => calls[(int)kind] = new EventCall<THandler, TData>(call);

    abstract class EventCall
    {
        public abstract bool Fits(Component component);
        public abstract void Call(Component handler, EventData? data);
    }

    sealed class EventCall<THandler, TData>(Action<THandler, TData> call) : EventCall
        where THandler : class
        where TData : EventData
    {
        public override bool Fits(Component component) => component is THandler;

        /// <summary>
        /// The cast goes through object because C# allows no direct cast from Component to
        /// THandler. Null data passes the cast to TData and reaches the handler as null.
        /// </summary>
        public override void Call(Component handler, EventData? data) => call((THandler)(object)handler, (TData)data!);
    }
}
