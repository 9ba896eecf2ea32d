using Engine.Rendering;

namespace Engine;

/// <summary>
/// A mesh that follows the transform of a scene object without being a component. It is meant for code that draws many separate
/// meshes, such as the UI. Cameras see it between <see cref="Show"/> and <see cref="Hide"/>.
/// </summary>
public sealed class AttachedMesh : IDrawable
{
    readonly DrawableEntry entry;
    readonly Material?[] materials = new Material?[1];
    ulong sortingKey;

    public AttachedMesh(MeshBase mesh)
    {
        this.mesh = mesh;
        entry = new(this);
    }

    public MeshBase mesh { get; }

    /// <summary>Gets the property values that override those of the material. Call <see cref="Show"/> after a change.</summary>
    public MaterialPropertyBlock properties { get; } = new();

    /// <summary>
    /// Sets the drawing order: first by sorting layer and order, as for renderers, then by canvas number and order in the canvas.
    /// If the canvas number is 0, objects are sorted by distance, and by <paramref name="orderInCanvas"/> at equal distance.
    /// </summary>
    public void SetOrder(int sortingLayer, int sortingOrder, int canvas, int orderInCanvas) =>
        sortingKey =
            (ulong)(uint)((short)sortingLayer << 16 | (ushort)(short)sortingOrder) << 32
            | (uint)checked((ushort)canvas) << 16
            | checked((ushort)orderInCanvas);

    /// <summary>
    /// Shows the mesh to cameras. Call this method again after changing the <see cref="properties"/> or the drawing order.
    /// </summary>
    public void Show(Transform transform, Material? material, int layer)
    {
        if (entry.Transform != transform)
        {
            Hide();
            entry.Transform = transform;
        }
        materials[0] = material;
        Layer = layer;
        RendererTable.Add(entry);
    }

    public void Hide()
    {
        if (entry.Transform is null)
            return;
        entry.Transform = null;
        RendererTable.Remove(entry);
    }

    int Layer { get; set; }

    Bounds IDrawable.LocalBounds => mesh.bounds;
    int IDrawable.Layer => Layer;
    MeshBase? IDrawable.Mesh => mesh;
    ReadOnlySpan<Material?> IDrawable.Materials => materials;
    MaterialPropertyBlock? IDrawable.Properties => properties;
    DrawableTraits IDrawable.Traits => DrawableTraits.None;
    ulong IDrawable.SortingKey => sortingKey;

    void IDrawable.Describe(ref ObjectData data) => data = Streams.Objects.Neutral;

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 localToWorld) { }
}
