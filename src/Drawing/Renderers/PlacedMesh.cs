using Engine.Rendering;

namespace Engine;

/// <summary>
/// A mesh that stands in the scene at the place of another object, with a material of its own, and without being a component: for
/// those who draw in many pieces, as the UI does. Cameras see it from <see cref="Show"/> to <see cref="Hide"/>.
/// </summary>
public sealed class PlacedMesh : IDrawable
{
    readonly DrawableEntry entry;
    readonly Material?[] materials = new Material?[1];
    ulong sortingKey;

    public PlacedMesh(MeshBase mesh)
    {
        this.mesh = mesh;
        entry = new(this);
    }

    public MeshBase mesh { get; }

    /// <summary>Values that override those of the material. Changes count from the next <see cref="Show"/> on.</summary>
    public MaterialPropertyBlock properties { get; } = new();

    /// <summary>
    /// Puts it in its place among others: by sorting layer and order, as renderers have them, then by the number of its canvas and its
    /// place in that. Without a number it is sorted by its distance, and by its place among those at the same one.
    /// </summary>
    public void SetOrder(int sortingLayer, int sortingOrder, int canvas, int place) =>
        sortingKey =
            (ulong)(uint)((short)sortingLayer << 16 | (ushort)(short)sortingOrder) << 32
            | (uint)checked((ushort)canvas) << 16
            | checked((ushort)place);

    /// <summary>Lets cameras see it as it is now: again after every change of something else than the mesh and the place.</summary>
    public void Show(Transform at, Material? material, int layer)
    {
        if (entry.Transform != at)
        {
            Hide();
            entry.Transform = at;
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

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 place) { }
}
