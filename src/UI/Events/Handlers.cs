namespace Engine.Events;

// The interfaces that a component implements to handle events. Pointer events are sent to the nearest object that handles them,
// starting with the element under the pointer and continuing with its parents.

/// <summary>Notifies a component when the pointer enters its object or anything below it.</summary>
public interface IPointerEnterHandler
{
    void OnPointerEnter(PointerEventData eventData);
}

/// <summary>Notifies a component when the pointer has left its object and everything below it.</summary>
public interface IPointerExitHandler
{
    void OnPointerExit(PointerEventData eventData);
}

public interface IPointerDownHandler
{
    void OnPointerDown(PointerEventData eventData);
}

/// <summary>
/// Notifies a component when its pressed object is released, or when the pointer starts to drag another object.
/// </summary>
public interface IPointerUpHandler
{
    void OnPointerUp(PointerEventData eventData);
}

/// <summary>
/// Notifies a component when the pointer was pressed and released over its object, and has not dragged another object.
/// </summary>
public interface IPointerClickHandler
{
    void OnPointerClick(PointerEventData eventData);
}

/// <summary>Notifies a component when its object is pressed and can be dragged, before the pointer has moved.</summary>
public interface IInitializePotentialDragHandler
{
    void OnInitializePotentialDrag(PointerEventData eventData);
}

public interface IBeginDragHandler
{
    void OnBeginDrag(PointerEventData eventData);
}

/// <summary>Notifies a component while its object is dragged. Only objects with this handler can be dragged.</summary>
public interface IDragHandler
{
    void OnDrag(PointerEventData eventData);
}

public interface IEndDragHandler
{
    void OnEndDrag(PointerEventData eventData);
}

/// <summary>Notifies a component when another object was dragged to its object and released.</summary>
public interface IDropHandler
{
    void OnDrop(PointerEventData eventData);
}

/// <summary>Notifies a component when the mouse wheel is turned over its object.</summary>
public interface IScrollHandler
{
    void OnScroll(PointerEventData eventData);
}

/// <summary>Notifies a component when its object is selected. The object then receives keyboard input.</summary>
public interface ISelectHandler
{
    void OnSelect(EventData eventData);
}

public interface IDeselectHandler
{
    void OnDeselect(EventData eventData);
}

/// <summary>Notifies a component at least once in each frame while its object is selected.</summary>
public interface IUpdateSelectedHandler
{
    void OnUpdateSelected(EventData eventData);
}

/// <summary>Notifies a component when an arrow key is pressed while its object is selected.</summary>
public interface IMoveHandler
{
    void OnMove(MoveEventData eventData);
}

/// <summary>Notifies a component when the Return key is pressed while its object is selected.</summary>
public interface ISubmitHandler
{
    void OnSubmit(EventData eventData);
}

/// <summary>Notifies a component when the Escape key is pressed while its object is selected.</summary>
public interface ICancelHandler
{
    void OnCancel(EventData eventData);
}

/// <summary>A component that handles only some of the events for which it has methods.</summary>
public interface ISelectiveHandler
{
    bool Handles(EventKind kind);
}

/// <summary>
/// A component that receives the end of an action that has started on it, even if it was disabled in the meantime. Scripts may,
/// for example, hide something that was displayed during the action.
/// </summary>
public interface IPendingActionHandler
{
    bool IsWaitingFor(EventKind end);
}
