namespace Engine.UI;

/// <summary>Fades everything on its object and below it, and can make it deaf to pointers.</summary>
[ScriptApi]
public sealed class CanvasGroup : UIComponent
{
    [Stored("alpha")]
    float opacity = 1f;

    [Stored("blocksRaycasts")]
    bool isHit = true;

    [Stored("interactable")]
    bool isUsable = true;

    [Stored("ignoreParentGroups")]
    bool standsAlone;

    /// <summary>From 0, unseen, to 1. Groups above it fade it further.</summary>
    public float alpha
    {
        get => opacity;
        set
        {
            value = Mathf.Clamp01(value);
            if (opacity == value)
                return;
            opacity = value;
            Picture?.NoteOrder();
        }
    }

    /// <summary>Controls in the group can be used.</summary>
    public bool interactable
    {
        get => isUsable;
        set
        {
            isUsable = value;
            TellControls();
        }
    }

    /// <summary>Pointers hit the elements; otherwise they go through to what lies behind.</summary>
    public bool blocksRaycasts
    {
        get => isHit;
        set
        {
            isHit = value;
            Picture?.NoteOrder();
        }
    }

    /// <summary>Groups above it have no effect on this one.</summary>
    public bool ignoreParentGroups
    {
        get => standsAlone;
        set
        {
            standsAlone = value;
            Picture?.NoteOrder();
            TellControls();
        }
    }

    /// <summary>All groups around an object let its controls be used.</summary>
    public static bool AllowsInteraction(Transform element)
    {
        for (Transform? at = element; at is not null; at = at.parent)
        {
            if (at is not RectTransform { Group: { } group })
                continue;
            if (!group.interactable)
                return false;
            if (group.standsAlone)
                return true;
        }
        return true;
    }

    [NoVAzaviz]
    public override void OnEnable()
    {
        base.OnEnable();
        TellControls();
    }

    [NoVAzaviz]
    public override void OnDisable()
    {
        base.OnDisable();
        TellControls();
    }

    void TellControls()
    {
        if (sceneObject is null)
            return;
        foreach (Selectable control in sceneObject.GetComponentsInChildren<Selectable>())
            control.Refresh();
    }

    internal override void Prepare(ref ElementContext context)
    {
        context.Alpha = standsAlone ? opacity : context.Alpha * opacity;
        context.IsDeaf = !isHit || context.IsDeaf && !standsAlone;
    }
}
