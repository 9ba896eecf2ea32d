using System.Collections;
using Engine.Events;

namespace Engine.UI;

/// <summary>
/// The base class for controls. It displays the state of the control, and arrow keys select the next control. A subclass that
/// overrides a method must also call the method of the base class. To display states in another way, override
/// <see cref="DoStateTransition"/>.
/// </summary>
[ScriptApi]
public class Selectable
    : UIComponent,
        IPointerEnterHandler,
        IPointerExitHandler,
        IPointerDownHandler,
        IPointerUpHandler,
        ISelectHandler,
        IDeselectHandler,
        IMoveHandler
{
    static readonly List<Selectable> activeControls = [];
    static int lastChangeCount;

    bool isPointerOver;
    bool isPressed;
    bool isSelected;
    Routine? fadeRoutine;

    /// <summary>
    /// The element and the color that display the current state, or null if a subclass displays it in another way.
    /// </summary>
    (Graphic? Element, Color Color)? displayedState;

    /// <summary>Gets or sets the element that displays the state. The default is the element on the same object.</summary>
    [Stored]
    public Graphic? targetGraphic
    {
        get => field.Exists() ? field : GetComponent<Graphic>();
        set
        {
            field = value;
            ControlColors.ChangeCount++;
        }
    }

    [Stored]
    public ControlColors colors
    {
        get;
        set
        {
            field = value;
            ControlColors.ChangeCount++;
        }
    } = new();

    /// <summary>Gets or sets whether the control can be used. Its groups can disable it in addition.</summary>
    [Stored]
    public bool interactable
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            Refresh();
        }
    } = true;

    public ControlState state =>
        !IsInteractable() ? ControlState.Disabled
        : isPressed ? ControlState.Pressed
        : isPointerOver ? ControlState.Highlighted
        : isSelected ? ControlState.Selected
        : ControlState.Normal;

    /// <summary>Returns whether the control can be used, considering the groups that contain it.</summary>
    public virtual bool IsInteractable() => interactable && CanvasGroup.AllowsInteraction(transform);

    /// <summary>Selects the control, which then receives keyboard input.</summary>
    public virtual void Select() => EventSystem.current.selected = sceneObject;

    public override void OnEnable()
    {
        base.OnEnable();
        activeControls.Add(this);
        // The control may have been disabled only for a moment.
        isPointerOver = EventSystem.Active?.IsPointerOver(sceneObject) == true;
        isSelected = EventSystem.Active?.selected == sceneObject;
        DoStateTransition(state, instant: true);
    }

    public override void OnDisable()
    {
        activeControls.Remove(this);
        isPointerOver = isPressed = isSelected = false;
        DoStateTransition(ControlState.Normal, instant: true);
        EventSystem.Active?.Deselect(sceneObject);
        base.OnDisable();
    }

    public override void OnParentChanged()
    {
        base.OnParentChanged();
        Refresh();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        // A control that is not displayed must not receive keyboard input.
        if (canvas is null)
            EventSystem.Active?.Deselect(sceneObject);
    }

    public virtual void OnPointerEnter(PointerEventData eventData) => SetFlag(ref isPointerOver, true);

    public virtual void OnPointerExit(PointerEventData eventData) => SetFlag(ref isPointerOver, false);

    public virtual void OnPointerDown(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        if (IsInteractable())
            Select();
        SetFlag(ref isPressed, true);
    }

    public virtual void OnPointerUp(PointerEventData eventData)
    {
        if (eventData.button == 0)
            SetFlag(ref isPressed, false);
    }

    public virtual void OnSelect(EventData eventData) => SetFlag(ref isSelected, true);

    public virtual void OnDeselect(EventData eventData) => SetFlag(ref isSelected, false);

    public virtual void OnMove(MoveEventData eventData) => SelectAndReveal(FindNext(eventData.direction));

    /// <summary>Returns the nearest usable control in a direction on the screen, or null.</summary>
    public Selectable? FindNext(Vector2 direction)
    {
        Selectable? best = null;
        float bestScore = 0f;
        Vector3 center = GetCenter(this);
        // Use the space of the screen, because the control may be rotated: the same arrow image can point to the next and to the
        // previous page.
        Transform screen = canvas?.rootCanvas.transform ?? transform;
        foreach (Selectable other in activeControls)
        {
            if (other == this || other.canvas?.rootCanvas != canvas?.rootCanvas || !other.IsInteractable())
                continue;
            if (canvas is { IsPopup: true } && other.canvas != canvas)
                continue;
            Vector3 offset = screen.InverseTransformDirection(GetCenter(other) - center);
            float forwardDistance = offset.x * direction.x + offset.y * direction.y;
            // Prefer controls that are straight ahead to those at the same distance to the side.
            float score = forwardDistance / (offset.x * offset.x + offset.y * offset.y);
            if (forwardDistance > 0f && score > bestScore)
                (best, bestScore) = (other, score);
        }
        return best;

        static Vector3 GetCenter(Selectable control)
        {
            Vector2 center = control.rectTransform.rect.center;
            return control.transform.TransformPoint(new(center.x, center.y, 0f));
        }
    }

    /// <summary>Selects a control and scrolls it into view.</summary>
    private protected static void SelectAndReveal(Selectable? next)
    {
        if (next is null)
            return;
        next.Select();
        for (Transform? current = next.transform; current is not null; current = current.parent)
        {
            current.sceneObject.GetComponent<ScrollView>()?.ScrollIntoView(next.rectTransform);
            if (current.sceneObject.GetComponent<Canvas>() is { IsPopup: true })
                break;
        }
    }

    /// <summary>Displays a state. The default implementation changes the color of <see cref="targetGraphic"/>.</summary>
    protected virtual void DoStateTransition(ControlState state, bool instant)
    {
        fadeRoutine?.Stop();
        Color target = colors.GetColor(state);
        displayedState = (targetGraphic, target);
        if (targetGraphic is not { } element)
            return;
        if (instant || colors.fadeDuration <= 0f || !isActiveAndEnabled)
            element.Tint = target;
        else if (element.Tint != target)
            fadeRoutine = StartRoutine(Fade(element, target, colors.fadeDuration));
    }

    /// <summary>Updates all controls whose colors or elements have changed since the last frame.</summary>
    internal static void UpdateChangedControls()
    {
        if (lastChangeCount == ControlColors.ChangeCount)
            return;
        lastChangeCount = ControlColors.ChangeCount;
        foreach (Selectable control in activeControls.ToArray())
            control.UpdateAppearance();
    }

    void UpdateAppearance()
    {
        if (displayedState is not var (element, color) || element == targetGraphic && color == colors.GetColor(state))
            return;
        if (element.Exists() && element != targetGraphic)
            element.Tint = Color.white;
        DoStateTransition(state, instant: true);
    }

    /// <summary>Updates the appearance after something has changed that affects the state.</summary>
    protected internal void Refresh()
    {
        if (isActiveAndEnabled)
            DoStateTransition(state, instant: false);
    }

    /// <summary>Displays the pressed state for a moment, for example after the Return key was pressed.</summary>
    protected void FlashPressedState()
    {
        if (!isActiveAndEnabled)
            return;
        DoStateTransition(ControlState.Pressed, instant: false);
        StartRoutine(RestoreStateAfterFlash());
    }

    IEnumerator RestoreStateAfterFlash()
    {
        yield return Wait.RealSeconds(colors.fadeDuration);
        Refresh();
    }

    static IEnumerator Fade(Graphic element, Color target, float seconds)
    {
        Color start = element.Tint;
        for (float elapsed = 0f; elapsed < seconds && element.Exists(); elapsed += Time.unscaledDeltaTime)
        {
            element.Tint = Color.Lerp(start, target, elapsed / seconds);
            yield return null;
        }
        if (element.Exists())
            element.Tint = target;
    }

    void SetFlag(ref bool field, bool value)
    {
        if (field == value)
            return;
        field = value;
        Refresh();
    }
}
