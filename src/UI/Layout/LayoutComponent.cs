namespace Engine.UI;

/// <summary>
/// The base class for components that affect layouts. Layouts are updated after each change of such a component.
/// </summary>
public abstract class LayoutComponent : UIComponent
{
    private protected LayoutComponent() { }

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
