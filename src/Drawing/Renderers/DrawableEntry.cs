namespace Engine.Rendering;

/// <summary>The handle of a drawable in the renderer table, and what the table needs to know of few of them.</summary>
sealed class DrawableEntry
{
    public readonly IDrawable Drawable;
    readonly Action noteMoved;
    Transform? transform;

    public DrawableEntry(IDrawable drawable)
    {
        Drawable = drawable;
        noteMoved = NoteMoved;
    }

    /// <summary>Where the object stands; what has none stands at the fixed place.</summary>
    public Transform? Transform
    {
        get => transform;
        set
        {
            transform?.Moved -= noteMoved;
            transform = value;
            transform?.Moved += noteMoved;
        }
    }

    public Matrix4x4 FixedPlace;

    /// <summary>The place in the table, -1 when it is not there.</summary>
    public int Row = -1;

    public ref readonly Matrix4x4 LocalToWorld => ref transform is null ? ref FixedPlace : ref transform.World;

    /// <summary>What the table has yet to take notice of.</summary>
    public EntryChanges Changes;

    /// <summary>All parts of an entry with more than one.</summary>
    public DrawPart[] Parts = [];

    /// <summary>For each part the material of another shader that it had before, until the driver is ready for the new one.</summary>
    public Material?[]? Former;
    public MaterialPropertyBlock? Properties;
    public ulong SortingKey;

    // The mesh that the table knows the entry to show, and its neighbours among those who show it.
    MeshBase? shown;
    DrawableEntry? previous;

    public DrawableEntry? NextShowing { get; private set; }

    void NoteMoved() => RendererTable.Note(this, EntryChanges.Moved);

    public void Show(MeshBase? mesh)
    {
        if (ReferenceEquals(mesh, shown))
            return;
        if (shown is not null)
        {
            if (previous is null)
                shown.ShownBy = NextShowing;
            else
                previous.NextShowing = NextShowing;
            NextShowing?.previous = previous;
        }
        (shown, previous, NextShowing) = (mesh, null, mesh?.ShownBy);
        NextShowing?.previous = this;
        mesh?.ShownBy = this;
    }
}

[Flags]
enum EntryChanges : byte
{
    None = 0,
    Moved = 1,

    /// <summary>Mesh, materials, layer or anything else but the place.</summary>
    Looks = 2,
    Removed = 4,

    /// <summary>The entry stands in the table's list of changes.</summary>
    Listed = 8,
}

/// <summary>One sub-mesh with one material.</summary>
struct DrawPart
{
    public Material Material;
    public MeshBase Mesh;
    public int SubMesh;
}
