using Engine.Events;

namespace Engine.UI;

/// <summary>The base class for controls whose states are displayed by an animator.</summary>
[ScriptApi]
public class VoskSelectable : Selectable
{
    /// <summary>
    /// Whether state changes start no animations. Only <see cref="voskHighlightedOutTrigger"/> is still used.
    /// </summary>
    public bool disabled;

    /// <summary>The animator that receives the triggers. The default is the animator on the same object.</summary>
    public Animator? uiAnimator;

    public string voskNormalTrigger = "Normal";
    public string voskHighlightedTrigger = "Highlighted";
    public string voskPressedTrigger = "Pressed";

    /// <summary>The trigger that is set when the pointer leaves the control.</summary>
    public string voskHighlightedOutTrigger = "HighlightedOut";

    /// <summary>Gets or sets whether the control was pressed and the pointer has not left it since.</summary>
    public bool hasSelected { get; set; }

    public override void OnCreate()
    {
        base.OnCreate();
        if (!uiAnimator.Exists())
            uiAnimator = GetComponent<Animator>();
    }

    public override void Start()
    {
        base.Start();
        hasSelected = false;
    }

    public override void OnDisable()
    {
        // A disabled control is not notified when the pointer leaves.
        hasSelected = false;
        base.OnDisable();
    }

    /// <summary>Does nothing: selected controls look the same as others.</summary>
    public override void OnSelect(EventData eventData) { }

    public override void OnDeselect(EventData eventData) { }

    public override void OnPointerDown(PointerEventData eventData)
    {
        hasSelected = true;
        base.OnPointerDown(eventData);
    }

    public override void OnPointerExit(PointerEventData eventData)
    {
        hasSelected = false;
        TriggerAnimation(voskHighlightedOutTrigger);
        base.OnPointerExit(eventData);
    }

    public void TriggerAnimation(string triggername)
    {
        if (uiAnimator is { isActiveAndEnabled: true, hasBoundPlayables: true } && !string.IsNullOrEmpty(triggername))
            uiAnimator.SetTrigger(triggername);
    }

    protected override void DoStateTransition(ControlState state, bool instant)
    {
        if (!sceneObject.activeInHierarchy || !uiAnimator.Exists() || disabled)
            return;
        if (state == ControlState.Normal)
            TriggerAnimation(voskNormalTrigger);
        else if (state == ControlState.Highlighted && !hasSelected)
            TriggerAnimation(voskHighlightedTrigger);
        else if (state == ControlState.Pressed)
            TriggerAnimation(voskPressedTrigger);
    }
}
