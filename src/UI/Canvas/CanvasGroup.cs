namespace Engine.UI;

/// <summary>Fades everything on its object and below it, and can make it deaf to pointers.</summary>
[ScriptApi]
public sealed class CanvasGroup : UIComponent
{
    /// <summary>From 0, unseen, to 1. Groups above it fade it further.</summary>
    [Stored]
    public float alpha
    {
        get;
        set
        {
            value = Mathf.Clamp01(value);
            if (field == value)
                return;
            field = value;
            Picture?.NoteOrder();
        }
    } = 1f;

    /// <summary>Controls in the group can be used.</summary>
    [Stored]
    public bool interactable
    {
        get;
        set
        {
            field = value;
            TellControls();
        }
    } = true;

    /// <summary>Pointers hit the elements; otherwise they go through to what lies behind.</summary>
    [Stored]
    public bool blocksRaycasts
    {
        get;
        set
        {
            field = value;
            Picture?.NoteOrder();
        }
    } = true;

    /// <summary>Groups above it have no effect on this one.</summary>
    [Stored]
    public bool ignoreParentGroups
    {
        get;
        set
        {
            field = value;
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
            if (group.ignoreParentGroups)
                return true;
        }
        return true;
    }

    public override void OnEnable()
    {
        base.OnEnable();
        TellControls();
    }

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
        context.Alpha = ignoreParentGroups ? alpha : context.Alpha * alpha;
        context.IsDeaf = !blocksRaycasts || context.IsDeaf && !ignoreParentGroups;
    }
}
