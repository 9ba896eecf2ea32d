/*
 * Connects the numbers in EventKind with the handler interfaces, so that events can be dispatched
 * without a switch over the kinds. The static constructor registers one HandlerType per kind, and
 * both public methods look it up by number. IsHandledBy tests the interface first, then the active
 * or waiting condition, and gives an ISelectiveHandler the last word. Call invokes the handler at
 * once, even if the component is inactive or would refuse the kind.
 */
namespace Engine.Events;

/// <summary>Defines the handler interface for each type of event, and how it is called.</summary>
static class EventHandlers
{
    /// <summary>
    /// An entry that no Add call has filled is null, and using its kind throws
    /// NullReferenceException, so a new EventKind member must also be registered in the static
    /// constructor.
    /// </summary>
    static readonly HandlerType[] handlerTypes = new HandlerType[17];

    static EventHandlers()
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
        // The order of registration is free, because Add stores by the number of the kind:
        // BeginDrag goes to index 13, and Drag on the next line to index 5.
        Add<IBeginDragHandler, PointerEventData>(EventKind.BeginDrag, static (to, data) => to.OnBeginDrag(data));
        Add<IDragHandler, PointerEventData>(EventKind.Drag, static (to, data) => to.OnDrag(data));
        Add<IEndDragHandler, PointerEventData>(EventKind.EndDrag, static (to, data) => to.OnEndDrag(data));
        Add<IDropHandler, PointerEventData>(EventKind.Drop, static (to, data) => to.OnDrop(data));
        Add<IScrollHandler, PointerEventData>(EventKind.Scroll, static (to, data) => to.OnScroll(data));
        Add<ISelectHandler, EventData>(EventKind.Select, static (to, data) => to.OnSelect(data));
        Add<IDeselectHandler, EventData>(EventKind.Deselect, static (to, data) => to.OnDeselect(data));
        Add<IUpdateSelectedHandler, EventData>(EventKind.UpdateSelected, static (to, data) => to.OnUpdateSelected(data));
        Add<IMoveHandler, MoveEventData>(EventKind.Move, static (to, data) => to.OnMove(data));
        Add<ISubmitHandler, EventData>(EventKind.Submit, static (to, data) => to.OnSubmit(data));
        Add<ICancelHandler, EventData>(EventKind.Cancel, static (to, data) => to.OnCancel(data));
    }

    /// <summary>
    /// Returns whether a component handles a type of event. The component must be active, or be waiting for the end of an action
    /// that has started on it.
    /// </summary>
    public static bool IsHandledBy(Component component, EventKind kind) =>
        handlerTypes[(int)kind].IsImplementedBy(component)
        && (
            component.isActiveAndEnabled || component is IPendingActionHandler pendingHandler && pendingHandler.IsWaitingFor(kind)
        )
        && (component is not ISelectiveHandler selectiveHandler || selectiveHandler.Handles(kind));

    public static void Call(Component handler, EventKind kind, EventData? data) => handlerTypes[(int)kind].Call(handler, data);

    static void Add<THandler, TData>(EventKind kind, Action<THandler, TData> call)
        where THandler : class
        where TData : EventData => handlerTypes[(int)kind] = new TypedHandlerType<THandler, TData>(call);

    /// <summary>
    /// The base class has no type parameters, so that entries for different interfaces and data
    /// types fit in one array.
    /// </summary>
    abstract class HandlerType
    {
        public abstract bool IsImplementedBy(Component component);
        public abstract void Call(Component handler, EventData? data);
    }

    sealed class TypedHandlerType<THandler, TData>(Action<THandler, TData> call) : HandlerType
        where THandler : class
        where TData : EventData
    {
        public override bool IsImplementedBy(Component component) => component is THandler;

        /// <summary>
        /// Throws InvalidCastException if the component does not implement THandler or the data is
        /// of another type. Null data is passed on as null.
        /// </summary>
        public override void Call(Component handler, EventData? data) => call((THandler)(object)handler, (TData)data!);
    }
}
