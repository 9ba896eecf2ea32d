using Engine.Events;

namespace Engine.UI;

/// <summary>The game's kind of control: its states are animations of the controller on its object, or of another one.</summary>
[ScriptApi]
public class VoskSelectable : Selectable
{
    /// <summary>States start no animation.</summary>
    public bool disabled;

    /// <summary>Who gets the triggers.</summary>
    public Animator? uiAnimator;

    public string voskNormalTrigger = "Normal";
    public string voskHighlightedTrigger = "Highlighted";
    public string voskPressedTrigger = "Pressed";

    /// <summary>The pointer leaves.</summary>
    public string voskHighlightedOutTrigger = "HighlightedOut";

    /// <summary>The control was pressed, and the pointer has not left since.</summary>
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
        // The pointer does not leave what is not there.
        hasSelected = false;
        base.OnDisable();
    }

    /// <summary>To be selected makes no difference to how it looks.</summary>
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
