using Engine.Rendering;

namespace Engine;

/// <summary>
/// An instance of a mesh that cameras can see without a scene object. Instances with the same mesh and material are drawn
/// together. Each has four values that shaders read with <c>InstanceValues()</c>.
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

    /// <summary>Shows the instance from the next culling on. Call this method again after a change.</summary>
    /// <param name="box">The visible bounds in the mesh's local space.</param>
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
