using Engine.Rendering;

namespace Engine;

/// <summary>
/// The base class for meshes that renderers and draw commands use. A mesh informs the renderers that show it when its bounds or
/// sub-meshes change.
/// </summary>
[ScriptApi]
public abstract class MeshBase : NativeObject
{
    private protected MeshBase() { }

    public abstract int subMeshCount { get; set; }

    /// <summary>Gets or sets the bounds of the vertices in local space.</summary>
    public abstract Bounds bounds { get; set; }

    /// <summary>Gets the mesh with less detail that is drawn at a distance, or null.</summary>
    internal MeshBase? Coarser { get; private protected set; }

    /// <summary>Gets the factor for the distance from which on <see cref="Coarser"/> is drawn.</summary>
    internal float CoarserFrom { get; private protected set; } = 1f;

    /// <summary>
    /// Returns the level of detail to draw at a distance. Each level covers a longer range than the previous one.
    /// </summary>
    /// <param name="distance">The distance to the nearest side of the object.</param>
    /// <param name="coarseDistance">
    /// The distance from which on the first coarser mesh is used. 0 disables levels of detail.
    /// </param>
    internal MeshBase GetLod(float distance, float coarseDistance)
    {
        const float RangeFactor = 2.2f;
        MeshBase lod = this;
        for (; coarseDistance > 0f && lod.Coarser is { } coarserLod && coarserLod.Exists(); coarseDistance *= RangeFactor)
        {
            if (distance <= coarseDistance * lod.CoarserFrom)
                break;
            lod = coarserLod;
        }
        return lod;
    }

    /// <summary>
    /// Returns the level of detail to draw into the current shadow map tile. Shadows need less detail than the visible mesh.
    /// </summary>
    /// <param name="size">The distance from the object's center to its farthest point.</param>
    internal virtual MeshBase GetShadowLod(float distance, float size, float coarseDistance) =>
        GetLod(distance, coarseDistance * ViewDetail.ShadowDistanceFactor);

    /// <summary>Gets or sets the first entry of the linked list of renderers that show the mesh.</summary>
    internal DrawableEntry? FirstEntry { get; set; }

    /// <summary>Gets or sets whether the renderer table must still process a change of the bounds or sub-meshes.</summary>
    internal bool IsChangePending { get; set; }

    /// <summary>Gets whether the vertices moved since the previous frame, independently of the object's transform.</summary>
    internal virtual bool HasMotion => false;

    /// <summary>Gets the number of frames since the vertices last moved.</summary>
    internal virtual long FramesSinceMotion => long.MaxValue;

    /// <summary>
    /// Binds the mesh for drawing and gets the index range of a sub-mesh. Returns false if there is nothing to draw.
    /// </summary>
    internal abstract bool Bind(int subMesh, out IndexRange range);

    /// <summary>Gets a hash code of the vertex formats that can influence how drivers compile shaders.</summary>
    internal abstract int FormatHash { get; }

    /// <summary>
    /// Gets a method that configures the same vertex attributes in another vertex array. It can be called on any thread.
    /// </summary>
    internal abstract Action<uint> AttributeSetup { get; }

    private protected void MarkShapeChanged()
    {
        if (FirstEntry is not null && !IsChangePending)
            RendererTable.MarkMeshChanged(this);
    }
}
