namespace Engine.UI;

/// <summary>The state that an element inherits from its parents.</summary>
struct ElementContext
{
    /// <summary>The combined opacity of the groups that contain the element.</summary>
    public float Alpha;

    public ClipArea Clip;

    /// <summary>The stencil bits that parent masks have set in the visible area.</summary>
    public byte Stencil;
    public (short Layer, short Order) Sorting;

    /// <summary>The layer of the nearest parent canvas that specifies one. Elements without a layer use it.</summary>
    public int Layer;

    /// <summary>Whether a parent group makes the element ignore pointers.</summary>
    public bool IgnoresPointers;
}
