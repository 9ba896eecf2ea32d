namespace Engine.UI;

/// <summary>Controls the opacity of all elements on its object and below it, and whether they respond to pointers.</summary>
[ScriptApi]
public sealed class CanvasGroup : UIComponent
{
    /// <summary>Gets or sets the opacity, from 0 (invisible) to 1. It is multiplied by the opacity of parent groups.</summary>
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
            Contents?.MarkOrderChanged();
        }
    } = 1f;

    /// <summary>Gets or sets whether the controls in the group can be used.</summary>
    [Stored]
    public bool interactable
    {
        get;
        set
        {
            field = value;
            RefreshControls();
        }
    } = true;

    /// <summary>Gets or sets whether pointers hit the elements. Otherwise they hit the objects behind the elements.</summary>
    [Stored]
    public bool blocksRaycasts
    {
        get;
        set
        {
            field = value;
            Contents?.MarkOrderChanged();
        }
    } = true;

    /// <summary>Gets or sets whether the group ignores the settings of parent groups.</summary>
    [Stored]
    public bool ignoreParentGroups
    {
        get;
        set
        {
            field = value;
            Contents?.MarkOrderChanged();
            RefreshControls();
        }
    }

    /// <summary>
    /// Returns whether the groups that contain an object allow the use of its controls. Parents of a group with
    /// <see cref="ignoreParentGroups"/> are not considered.
    /// </summary>
    public static bool AllowsInteraction(Transform element)
    {
        for (Transform? current = element; current is not null; current = current.parent)
        {
            if (current is not RectTransform { Group: { } group })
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
        RefreshControls();
    }

    public override void OnDisable()
    {
        base.OnDisable();
        RefreshControls();
    }

    void RefreshControls()
    {
        if (sceneObject is null)
            return;
        foreach (Selectable control in sceneObject.GetComponentsInChildren<Selectable>())
            control.Refresh();
    }

    internal override void PrepareContext(ref ElementContext context)
    {
        context.Alpha = ignoreParentGroups ? alpha : context.Alpha * alpha;
        context.IgnoresPointers = !blocksRaycasts || context.IgnoresPointers && !ignoreParentGroups;
    }
}
