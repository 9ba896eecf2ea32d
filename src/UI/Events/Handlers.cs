namespace Engine.Events;

// What a component implements to hear of an event. Pointer events go to the nearest object that handles them, from the element that was
// hit upwards.

/// <summary>The pointer has come over the object or something below it.</summary>
public interface IPointerEnterHandler
{
    void OnPointerEnter(PointerEventData eventData);
}

/// <summary>The pointer has left the object and all below it.</summary>
public interface IPointerExitHandler
{
    void OnPointerExit(PointerEventData eventData);
}

public interface IPointerDownHandler
{
    void OnPointerDown(PointerEventData eventData);
}

/// <summary>What was pressed is let go, or a drag of something else takes the pointer away from it.</summary>
public interface IPointerUpHandler
{
    void OnPointerUp(PointerEventData eventData);
}

/// <summary>Pressed and let go over the same object, without a drag between.</summary>
public interface IPointerClickHandler
{
    void OnPointerClick(PointerEventData eventData);
}

/// <summary>Something that can be dragged is pressed; it has not moved yet.</summary>
public interface IInitializePotentialDragHandler
{
    void OnInitializePotentialDrag(PointerEventData eventData);
}

public interface IBeginDragHandler
{
    void OnBeginDrag(PointerEventData eventData);
}

/// <summary>Only an object with this handler can be dragged.</summary>
public interface IDragHandler
{
    void OnDrag(PointerEventData eventData);
}

public interface IEndDragHandler
{
    void OnEndDrag(PointerEventData eventData);
}

/// <summary>Something that was dragged is let go over the object.</summary>
public interface IDropHandler
{
    void OnDrop(PointerEventData eventData);
}

/// <summary>The wheel turns over the object.</summary>
public interface IScrollHandler
{
    void OnScroll(PointerEventData eventData);
}

/// <summary>Keys go to the object from now on.</summary>
public interface ISelectHandler
{
    void OnSelect(EventData eventData);
}

public interface IDeselectHandler
{
    void OnDeselect(EventData eventData);
}

/// <summary>Every frame, while the object is selected.</summary>
public interface IUpdateSelectedHandler
{
    void OnUpdateSelected(EventData eventData);
}

/// <summary>An arrow key was typed while the object is selected.</summary>
public interface IMoveHandler
{
    void OnMove(MoveEventData eventData);
}

/// <summary>The Return key was typed while the object is selected.</summary>
public interface ISubmitHandler
{
    void OnSubmit(EventData eventData);
}

/// <summary>The Escape key was typed while the object is selected.</summary>
public interface ICancelHandler
{
    void OnCancel(EventData eventData);
}

/// <summary>A component that handles only some of the events that it has methods for.</summary>
public interface IChoosyHandler
{
    bool Handles(EventKind kind);
}

/// <summary>
/// Hears of the end of what has begun on it also when it has been switched off by then: somebody may have shown something for as long as
/// that lasts.
/// </summary>
public interface IWaitingHandler
{
    bool WaitsFor(EventKind end);
}
