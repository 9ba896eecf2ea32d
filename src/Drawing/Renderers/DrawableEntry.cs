namespace Engine.Rendering;

/// <summary>The handle of an object in the renderer table, with the data that only few objects need.</summary>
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

    /// <summary>Gets or sets the transform that the object follows, or null if it stays at <see cref="FixedPlace"/>.</summary>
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

    /// <summary>The row in the renderer table, or -1.</summary>
    public int Row = -1;

    public ref readonly Matrix4x4 LocalToWorld => ref transform is null ? ref FixedPlace : ref transform.World;

    /// <summary>The changes that the renderer table has not processed yet.</summary>
    public EntryChanges Changes;

    /// <summary>The sub-meshes to draw.</summary>
    public DrawPart[] Parts = [];

    /// <summary>
    /// For each sub-mesh, the previous material if it had a different shader. It is used until the driver is ready for the new
    /// one.
    /// </summary>
    public Material?[]? Former;
    public MaterialPropertyBlock? Properties;
    public ulong SortingKey;

    // The mesh whose list of entries contains this entry, and the neighbor in that linked list.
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

    /// <summary>The mesh, materials, layer or anything else except the transform has changed.</summary>
    Looks = 2,
    Removed = 4,

    /// <summary>The entry is in the renderer table's list of changes.</summary>
    Listed = 8,
}

/// <summary>A sub-mesh with a material.</summary>
struct DrawPart
{
    public Material Material;
    public MeshBase Mesh;
    public int SubMesh;
}
