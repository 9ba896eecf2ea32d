namespace Engine.UI;

/// <summary>Specifies the size that an object gets.</summary>
[ScriptApi]
public enum FitMode
{
    /// <summary>The size does not change.</summary>
    Unconstrained = 0,
    MinSize = 1,
    PreferredSize = 2,
}

/// <summary>
/// Sets the size of an object to the size that its other components need, for example for its text or its layout.
/// </summary>
[ScriptApi]
public sealed class SizeFitter : LayoutComponent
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
        LayoutPass.MarkSizeChanged(rectTransform);
    }

    internal void Arrange(Axis axis)
    {
        FitMode mode = axis == Axis.Horizontal ? horizontalFit : verticalFit;
        if (mode == FitMode.Unconstrained)
            return;
        var requiredSize = LayoutSize.Get(rectTransform, axis);
        rectTransform.SetSizeWithCurrentAnchors(axis, mode == FitMode.MinSize ? requiredSize.Min : requiredSize.Preferred);
    }
}
