namespace Engine.UI;

/// <summary>
/// Specifies the size of an object in layouts, and overrides the values of its other components. A value of -1 does not
/// override them.
/// </summary>
[ScriptApi]
public sealed class LayoutElement : LayoutComponent, ILayoutElement
{
    /// <summary>Gets or sets whether layouts ignore the object. It then keeps its position and size.</summary>
    [Stored]
    public bool ignoreLayout
    {
        get;
        set => Set(ref field, value);
    }

    [Stored]
    public float minWidth
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public float minHeight
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public float preferredWidth
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public float preferredHeight
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public float flexibleWidth
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public float flexibleHeight
    {
        get;
        set => Set(ref field, value);
    } = -1f;

    [Stored]
    public int layoutPriority
    {
        get;
        set => Set(ref field, value);
    } = 1;
}
