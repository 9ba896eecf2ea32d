namespace Engine.UI;

/// <summary>Tells a layout what size an object is to have, in the place of what its other components say. -1 leaves that to them.</summary>
[ScriptApi]
public sealed class LayoutElement : LayoutPart, ILayoutElement
{
    /// <summary>The object stands where it is set; the layout goes on as if it were not there.</summary>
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
