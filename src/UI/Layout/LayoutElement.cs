namespace Engine.UI;

/// <summary>Tells a layout what size an object is to have, in the place of what its other components say. -1 leaves that to them.</summary>
[ScriptApi]
public sealed class LayoutElement : LayoutPart, ILayoutElement
{
    [Stored("ignoreLayout")]
    bool isLeftOut;

    [Stored("minWidth")]
    float leastWidth = -1f;

    [Stored("minHeight")]
    float leastHeight = -1f;

    [Stored("preferredWidth")]
    float width = -1f;

    [Stored("preferredHeight")]
    float height = -1f;

    [Stored("flexibleWidth")]
    float shareInWidth = -1f;

    [Stored("flexibleHeight")]
    float shareInHeight = -1f;

    [Stored("layoutPriority")]
    int priority = 1;

    /// <summary>The object stands where it is set; the layout goes on as if it were not there.</summary>
    public bool ignoreLayout
    {
        get => isLeftOut;
        set => Set(ref isLeftOut, value);
    }

    public float minWidth
    {
        get => leastWidth;
        set => Set(ref leastWidth, value);
    }

    public float minHeight
    {
        get => leastHeight;
        set => Set(ref leastHeight, value);
    }

    public float preferredWidth
    {
        get => width;
        set => Set(ref width, value);
    }

    public float preferredHeight
    {
        get => height;
        set => Set(ref height, value);
    }

    public float flexibleWidth
    {
        get => shareInWidth;
        set => Set(ref shareInWidth, value);
    }

    public float flexibleHeight
    {
        get => shareInHeight;
        set => Set(ref shareInHeight, value);
    }

    public int layoutPriority
    {
        get => priority;
        set => Set(ref priority, value);
    }
}
