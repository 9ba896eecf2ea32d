namespace Engine.UI;

/// <summary>Base of the components that have a say in layouts, which are done anew after each change.</summary>
public abstract class LayoutPart : UIComponent
{
    private protected LayoutPart() { }

    public override void OnEnable()
    {
        base.OnEnable();
        LayoutPass.Mark(rectTransform);
    }

    public override void OnDisable()
    {
        base.OnDisable();
        LayoutPass.Mark(rectTransform);
    }

    private protected void Set<T>(ref T field, T value)
    {
        field = value;
        if (isActiveAndEnabled)
            LayoutPass.Mark(rectTransform);
    }
}
