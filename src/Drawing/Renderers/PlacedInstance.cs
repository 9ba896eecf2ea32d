using Engine.Rendering;

namespace Engine;

/// <summary>
/// One of many places of a mesh, in the scene without being a component. All that show the same mesh with the same material are drawn
/// in one go; shaders tell them apart by four numbers of their own, which <c>InstanceValues()</c> gives.
/// </summary>
public sealed class PlacedInstance : IDrawable
{
    readonly DrawableEntry entry;
    readonly Material?[] materials = new Material?[1];
    MeshBase? mesh;
    Bounds box;
    Vector4 values;
    int layer;
    bool casts;

    public PlacedInstance() => entry = new(this);

    /// <summary>Lets cameras see it, from the next culling on. Again after <see cref="Hide"/>, or when anything has changed.</summary>
    /// <param name="box">Where it can be seen, in the mesh's own space.</param>
    public void Show(
        MeshBase mesh,
        Material material,
        in Matrix4x4 place,
        in Bounds box,
        Vector4 values,
        int layer,
        bool castsShadows
    )
    {
        (this.mesh, materials[0], this.box, this.values, this.layer, casts) = (mesh, material, box, values, layer, castsShadows);
        entry.FixedPlace = place;
        RendererTable.Add(entry);
    }

    public void Hide() => RendererTable.Remove(entry);

    Bounds IDrawable.LocalBounds => box;
    int IDrawable.Layer => layer;
    MeshBase? IDrawable.Mesh => mesh;
    ReadOnlySpan<Material?> IDrawable.Materials => materials;
    MaterialPropertyBlock? IDrawable.Properties => null;
    DrawableTraits IDrawable.Traits => casts ? DrawableTraits.CastsShadows : DrawableTraits.None;
    ulong IDrawable.SortingKey => 0;

    void IDrawable.Describe(ref ObjectData data) => data = Streams.Objects.Neutral with { LightmapScaleOffset = values };

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 place) { }
}
