using System.Collections;
using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Base of the controls: it shows in which state it is, and arrow keys lead from one to the next. A subclass that overrides one of the
/// steps calls it on its base as well, and shows states in another way by <see cref="DoStateTransition"/>.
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

    /// <summary>What shows the state, and how; null where a subclass does that in another way.</summary>
    (Graphic? Element, Color Color)? shown;

    /// <summary>The element that shows the state; the one on the same object unless another is set.</summary>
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

    /// <summary>The control can be used, as far as it is concerned itself.</summary>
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

    /// <summary>The control can be used, and so can the groups that it belongs to.</summary>
    public virtual bool IsInteractable() => interactable && CanvasGroup.AllowsInteraction(transform);

    /// <summary>Lets keys go to the control.</summary>
    public virtual void Select() => EventSystem.current.selected = sceneObject;

    public override void OnEnable()
    {
        base.OnEnable();
        running.Add(this);
        // It may have been off for a moment only.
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
        // Keys are not meant for what nobody sees any more.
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

    /// <summary>The nearest control that can be used, looking into a direction of the screen.</summary>
    public Selectable? FindNext(Vector2 direction)
    {
        Selectable? best = null;
        float bestScore = 0f;
        Vector3 from = CenterOf(this);
        // The control itself may be turned, as the arrow to the last page is that to the next one.
        Transform screen = canvas?.rootCanvas.transform ?? transform;
        foreach (Selectable other in running)
        {
            if (other == this || other.canvas?.rootCanvas != canvas?.rootCanvas || !other.IsInteractable())
                continue;
            if (canvas is { IsPopup: true } && other.canvas != canvas)
                continue;
            Vector3 way = screen.InverseTransformDirection(CenterOf(other) - from);
            float ahead = way.x * direction.x + way.y * direction.y;
            // What lies straight ahead comes before what is as near but aside.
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

    /// <summary>Keys lead on to a control, which may be scrolled out of sight.</summary>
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

    /// <summary>Shows a state. By itself the control changes the colour of its element.</summary>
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

    /// <summary>Lets controls take on the colours and elements that they have been given since the last frame.</summary>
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

    /// <summary>Shows the state anew, after something has changed on which it depends.</summary>
    protected internal void Refresh()
    {
        if (isActiveAndEnabled)
            DoStateTransition(state, instant: false);
    }

    /// <summary>Looks pressed for a moment, as after a press of the Return key.</summary>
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
