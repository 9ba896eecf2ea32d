using Engine.Rendering;

namespace Engine;

/// <summary>
/// An instance of a mesh that cameras can see without a scene object. Instances with the same mesh and material are drawn
/// together. Each has four values that shaders read with <c>InstanceValues()</c>.
/// </summary>
public sealed class MeshInstance : IDrawable
{
    readonly DrawableEntry entry;
    readonly Material?[] materials = new Material?[1];
    MeshBase? mesh;
    Bounds localBounds;
    Vector4 values;
    int layer;
    bool castsShadows;

    public MeshInstance() => entry = new(this);

    /// <summary>Shows the instance from the next culling on. Call this method again after a change.</summary>
    /// <param name="localBounds">The visible bounds in the mesh's local space.</param>
    public void Show(
        MeshBase mesh,
        Material material,
        in Matrix4x4 localToWorld,
        in Bounds localBounds,
        Vector4 values,
        int layer,
        bool castsShadows
    )
    {
        (this.mesh, materials[0], this.localBounds, this.values, this.layer, this.castsShadows) = (
            mesh,
            material,
            localBounds,
            values,
            layer,
            castsShadows
        );
        entry.FixedMatrix = localToWorld;
        RendererTable.Add(entry);
    }

    public void Hide() => RendererTable.Remove(entry);

    Bounds IDrawable.LocalBounds => localBounds;
    int IDrawable.Layer => layer;
    MeshBase? IDrawable.Mesh => mesh;
    ReadOnlySpan<Material?> IDrawable.Materials => materials;
    MaterialPropertyBlock? IDrawable.Properties => null;
    DrawableTraits IDrawable.Traits => castsShadows ? DrawableTraits.CastsShadows : DrawableTraits.None;
    ulong IDrawable.SortingKey => 0;

    void IDrawable.Describe(ref ObjectData data) => data = Streams.Objects.Neutral with { LightmapScaleOffset = values };

    void IDrawable.Prepare(Camera camera, ref Matrix4x4 localToWorld) { }
}
