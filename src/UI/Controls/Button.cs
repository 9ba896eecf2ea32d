/*
 * Raises onClick for a pointer click or a submit event, but only while the control is active and
 * interactable.
 */
using Engine.Events;

namespace Engine.UI;

/// <summary>A control that raises an event when it is clicked.</summary>
[ScriptApi]
public class Button : Selectable, IPointerClickHandler, ISubmitHandler
{
    public EngineEvent onClick = new();

    public virtual void OnPointerClick(PointerEventData eventData)
    {
        if (eventData.button == 0 && IsActive() && IsInteractable())
            onClick.Invoke();
    }

    public virtual void OnSubmit(EventData eventData)
    {
        if (!IsActive() || !IsInteractable())
            return;
        // Submitting involves no pointer press, so the pressed state is triggered here.
        FlashPressedState();
        onClick.Invoke();
    }
}
