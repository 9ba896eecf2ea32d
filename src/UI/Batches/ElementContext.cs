namespace Engine.UI;

/// <summary>What those above say about how an element is drawn.</summary>
struct ElementContext
{
    /// <summary>The opacity of the groups that it belongs to.</summary>
    public float Alpha;

    /// <summary>Where it may be seen.</summary>
    public Clip Clip;

    /// <summary>The bits of the stencil that the masks above it have set where it may be seen.</summary>
    public byte Stencil;
    public (short Layer, short Order) Sorting;

    /// <summary>The layer of the nearest canvas that says one, for elements that do not.</summary>
    public int Layer;

    /// <summary>A group above it lets pointers through.</summary>
    public bool IsDeaf;
}
