namespace Engine.Rendering;

/// <summary>The handle of an object in the renderer table, with the data that only few objects need.</summary>
sealed class DrawableEntry
{
    public readonly IDrawable Drawable;
    readonly Action markMoved;
    Transform? transform;

    public DrawableEntry(IDrawable drawable)
    {
        Drawable = drawable;
        markMoved = MarkMoved;
    }

    /// <summary>Gets or sets the transform that the object follows, or null if it stays at <see cref="FixedMatrix"/>.</summary>
    public Transform? Transform
    {
        get => transform;
        set
        {
            transform?.Moved -= markMoved;
            transform = value;
            transform?.Moved += markMoved;
        }
    }

    public Matrix4x4 FixedMatrix;

    /// <summary>The row in the renderer table, or -1.</summary>
    public int Row = -1;

    public ref readonly Matrix4x4 LocalToWorld => ref transform is null ? ref FixedMatrix : ref transform.World;

    /// <summary>The changes that the renderer table has not processed yet.</summary>
    public EntryChanges Changes;

    /// <summary>The sub-meshes to draw, each with its material.</summary>
    public DrawPart[] Parts = [];

    /// <summary>
    /// For each sub-mesh, the previous material if it had a different shader. It is used until the driver is ready for the new
    /// one.
    /// </summary>
    public Material?[]? PreviousMaterials;
    public MaterialPropertyBlock? Properties;
    public ulong SortingKey;

    // The mesh whose list of entries contains this entry, and the neighbor in that linked list.
    MeshBase? listedMesh;
    DrawableEntry? previousWithMesh;

    public DrawableEntry? NextWithMesh { get; private set; }

    void MarkMoved() => RendererTable.MarkChanged(this, EntryChanges.Moved);

    public void SetMesh(MeshBase? mesh)
    {
        if (ReferenceEquals(mesh, listedMesh))
            return;
        if (listedMesh is not null)
        {
            if (previousWithMesh is null)
                listedMesh.FirstEntry = NextWithMesh;
            else
                previousWithMesh.NextWithMesh = NextWithMesh;
            NextWithMesh?.previousWithMesh = previousWithMesh;
        }
        (listedMesh, previousWithMesh, NextWithMesh) = (mesh, null, mesh?.FirstEntry);
        NextWithMesh?.previousWithMesh = this;
        mesh?.FirstEntry = this;
    }
}

[Flags]
enum EntryChanges : byte
{
    None = 0,
    Moved = 1,

    /// <summary>The mesh, materials, layer or anything else except the transform has changed.</summary>
    Appearance = 2,
    Removed = 4,

    /// <summary>The entry is in the renderer table's list of changes.</summary>
    Queued = 8,
}

/// <summary>A sub-mesh with a material.</summary>
struct DrawPart
{
    public Material Material;
    public MeshBase Mesh;
    public int SubMesh;
}
