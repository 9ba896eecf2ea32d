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
    static readonly List<Selectable> running = [];
    static int knownChanges;

    bool isUnderPointer;
    bool isPressed;
    bool isSelected;
    Routine? fade;

    /// <summary>
    /// The element and the color that display the current state, or null if a subclass displays it in another way.
    /// </summary>
    (Graphic? Element, Color Color)? shown;

    /// <summary>Gets or sets the element that displays the state. The default is the element on the same object.</summary>
    [Stored]
    public Graphic? targetGraphic
    {
        get => field.Exists() ? field : GetComponent<Graphic>();
        set
        {
            field = value;
            ControlColors.Changes++;
        }
    }

    [Stored]
    public ControlColors colors
    {
        get;
        set
        {
            field = value;
            ControlColors.Changes++;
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
        : isUnderPointer ? ControlState.Highlighted
        : isSelected ? ControlState.Selected
        : ControlState.Normal;

    /// <summary>Returns whether the control can be used, considering the groups that contain it.</summary>
    public virtual bool IsInteractable() => interactable && CanvasGroup.AllowsInteraction(transform);

    /// <summary>Selects the control, which then receives keyboard input.</summary>
    public virtual void Select() => EventSystem.current.selected = sceneObject;

    public override void OnEnable()
    {
        base.OnEnable();
        running.Add(this);
        // The control may have been disabled only for a moment.
        isUnderPointer = EventSystem.Running?.IsPointerOver(sceneObject) == true;
        isSelected = EventSystem.Running?.selected == sceneObject;
        DoStateTransition(state, instant: true);
    }

    public override void OnDisable()
    {
        running.Remove(this);
        isUnderPointer = isPressed = isSelected = false;
        DoStateTransition(ControlState.Normal, instant: true);
        EventSystem.Running?.Deselect(sceneObject);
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
            EventSystem.Running?.Deselect(sceneObject);
    }

    public virtual void OnPointerEnter(PointerEventData eventData) => Change(ref isUnderPointer, true);

    public virtual void OnPointerExit(PointerEventData eventData) => Change(ref isUnderPointer, false);

    public virtual void OnPointerDown(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        if (IsInteractable())
            Select();
        Change(ref isPressed, true);
    }

    public virtual void OnPointerUp(PointerEventData eventData)
    {
        if (eventData.button == 0)
            Change(ref isPressed, false);
    }

    public virtual void OnSelect(EventData eventData) => Change(ref isSelected, true);

    public virtual void OnDeselect(EventData eventData) => Change(ref isSelected, false);

    public virtual void OnMove(MoveEventData eventData) => GoTo(FindNext(eventData.direction));

    /// <summary>Returns the nearest usable control in a direction on the screen, or null.</summary>
    public Selectable? FindNext(Vector2 direction)
    {
        Selectable? best = null;
        float bestScore = 0f;
        Vector3 from = CenterOf(this);
        // Use the space of the screen, because the control may be rotated: the same arrow image can point to the next and to the
        // previous page.
        Transform screen = canvas?.rootCanvas.transform ?? transform;
        foreach (Selectable other in running)
        {
            if (other == this || other.canvas?.rootCanvas != canvas?.rootCanvas || !other.IsInteractable())
                continue;
            if (canvas is { IsPopup: true } && other.canvas != canvas)
                continue;
            Vector3 way = screen.InverseTransformDirection(CenterOf(other) - from);
            float ahead = way.x * direction.x + way.y * direction.y;
            // Prefer controls that are straight ahead to those at the same distance to the side.
            float score = ahead / (way.x * way.x + way.y * way.y);
            if (ahead > 0f && score > bestScore)
                (best, bestScore) = (other, score);
        }
        return best;

        static Vector3 CenterOf(Selectable control)
        {
            Vector2 center = control.rectTransform.rect.center;
            return control.transform.TransformPoint(new(center.x, center.y, 0f));
        }
    }

    /// <summary>Selects a control and scrolls it into view.</summary>
    private protected static void GoTo(Selectable? next)
    {
        if (next is null)
            return;
        next.Select();
        for (Transform? at = next.transform; at is not null; at = at.parent)
        {
            at.sceneObject.GetComponent<ScrollView>()?.Show(next.rectTransform);
            if (at.sceneObject.GetComponent<Canvas>() is { IsPopup: true })
                break;
        }
    }

    /// <summary>Displays a state. The default implementation changes the color of <see cref="targetGraphic"/>.</summary>
    protected virtual void DoStateTransition(ControlState state, bool instant)
    {
        fade?.Stop();
        Color wanted = colors.Of(state);
        shown = (targetGraphic, wanted);
        if (targetGraphic is not { } element)
            return;
        if (instant || colors.fadeDuration <= 0f || !isActiveAndEnabled)
            element.Shade = wanted;
        else if (element.Shade != wanted)
            fade = StartRoutine(Fade(element, wanted, colors.fadeDuration));
    }

    /// <summary>Updates all controls whose colors or elements have changed since the last frame.</summary>
    internal static void UpdateLooks()
    {
        if (knownChanges == ControlColors.Changes)
            return;
        knownChanges = ControlColors.Changes;
        foreach (Selectable control in running.ToArray())
            control.UpdateLook();
    }

    void UpdateLook()
    {
        if (shown is not var (element, color) || element == targetGraphic && color == colors.Of(state))
            return;
        if (element.Exists() && element != targetGraphic)
            element.Shade = Color.white;
        DoStateTransition(state, instant: true);
    }

    /// <summary>Updates the appearance after something has changed that affects the state.</summary>
    protected internal void Refresh()
    {
        if (isActiveAndEnabled)
            DoStateTransition(state, instant: false);
    }

    /// <summary>Displays the pressed state for a moment, for example after the Return key was pressed.</summary>
    protected void ShowPress()
    {
        if (!isActiveAndEnabled)
            return;
        DoStateTransition(ControlState.Pressed, instant: false);
        StartRoutine(LetGo());
    }

    IEnumerator LetGo()
    {
        yield return Wait.RealSeconds(colors.fadeDuration);
        Refresh();
    }

    static IEnumerator Fade(Graphic element, Color to, float seconds)
    {
        Color from = element.Shade;
        for (float passed = 0f; passed < seconds && element.Exists(); passed += Time.unscaledDeltaTime)
        {
            element.Shade = Color.Lerp(from, to, passed / seconds);
            yield return null;
        }
        if (element.Exists())
            element.Shade = to;
    }

    void Change(ref bool field, bool value)
    {
        if (field == value)
            return;
        field = value;
        Refresh();
    }
}
