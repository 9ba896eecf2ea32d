namespace Engine.UI;

/// <summary>What size an object takes on.</summary>
[ScriptApi]
public enum FitMode
{
    /// <summary>The one that is set.</summary>
    Unconstrained = 0,
    MinSize = 1,
    PreferredSize = 2,
}

/// <summary>Makes an object as large as its other components want it to be: as its text, or as the layout of what stands in it.</summary>
[ScriptApi]
public sealed class SizeFitter : LayoutPart
{
    [Stored]
    public FitMode horizontalFit
    {
        get;
        set => Set(ref field, value);
    }

    [Stored]
    public FitMode verticalFit
    {
        get;
        set => Set(ref field, value);
    }

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        LayoutPass.NoteSize(rectTransform);
    }

    internal void Arrange(Axis axis)
    {
        FitMode mode = axis == Axis.Horizontal ? horizontalFit : verticalFit;
        if (mode == FitMode.Unconstrained)
            return;
        var wants = Wants.Of(rectTransform, axis);
        rectTransform.SetSizeWithCurrentAnchors(axis, mode == FitMode.MinSize ? wants.Min : wants.Preferred);
    }
}
