namespace Engine.Events;

// The interfaces that a component implements to handle events. Pointer events are sent to the nearest object that handles them,
// starting with the element under the pointer and continuing with its parents.

/// <summary>Called when the pointer enters the object or anything below it.</summary>
public interface IPointerEnterHandler
{
    void OnPointerEnter(PointerEventData eventData);
}

/// <summary>Called when the pointer has left the object and everything below it.</summary>
public interface IPointerExitHandler
{
    void OnPointerExit(PointerEventData eventData);
}

public interface IPointerDownHandler
{
    void OnPointerDown(PointerEventData eventData);
}

/// <summary>Called when the pressed object is released, or when the pointer starts to drag another object.</summary>
public interface IPointerUpHandler
{
    void OnPointerUp(PointerEventData eventData);
}

/// <summary>Called when the pointer was pressed and released over the same object, without a drag in between.</summary>
public interface IPointerClickHandler
{
    void OnPointerClick(PointerEventData eventData);
}

/// <summary>Called when an object that can be dragged is pressed, before the pointer has moved.</summary>
public interface IInitializePotentialDragHandler
{
    void OnInitializePotentialDrag(PointerEventData eventData);
}

public interface IBeginDragHandler
{
    void OnBeginDrag(PointerEventData eventData);
}

/// <summary>Called while the object is dragged. Only objects with this handler can be dragged.</summary>
public interface IDragHandler
{
    void OnDrag(PointerEventData eventData);
}

public interface IEndDragHandler
{
    void OnEndDrag(PointerEventData eventData);
}

/// <summary>Called when another object is dragged to this one and released.</summary>
public interface IDropHandler
{
    void OnDrop(PointerEventData eventData);
}

/// <summary>Called when the mouse wheel is turned over the object.</summary>
public interface IScrollHandler
{
    void OnScroll(PointerEventData eventData);
}

/// <summary>Called when the object is selected. It then receives keyboard input.</summary>
public interface ISelectHandler
{
    void OnSelect(EventData eventData);
}

public interface IDeselectHandler
{
    void OnDeselect(EventData eventData);
}

/// <summary>Called in each frame while the object is selected.</summary>
public interface IUpdateSelectedHandler
{
    void OnUpdateSelected(EventData eventData);
}

/// <summary>Called when an arrow key is pressed while the object is selected.</summary>
public interface IMoveHandler
{
    void OnMove(MoveEventData eventData);
}

/// <summary>Called when the Return key is pressed while the object is selected.</summary>
public interface ISubmitHandler
{
    void OnSubmit(EventData eventData);
}

/// <summary>Called when the Escape key is pressed while the object is selected.</summary>
public interface ICancelHandler
{
    void OnCancel(EventData eventData);
}

/// <summary>A component that handles only some of the events for which it has methods.</summary>
public interface IChoosyHandler
{
    bool Handles(EventKind kind);
}

/// <summary>
/// A component that receives the end of an action that has started on it, even if it was disabled in the meantime. Scripts may,
/// for example, hide something that was displayed during the action.
/// </summary>
public interface IWaitingHandler
{
    bool WaitsFor(EventKind end);
}
