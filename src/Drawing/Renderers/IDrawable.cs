namespace Engine.Rendering;

/// <summary>
/// An object in the renderer table, which cameras can draw: a mesh with a transform and one material per sub-mesh. Skinned
/// characters, and objects whose mesh or transform depends on the camera, are updated in <see cref="Prepare"/>.
/// </summary>
interface IDrawable
{
    /// <summary>Gets the bounds of the mesh in local space.</summary>
    Bounds LocalBounds { get; }
    int Layer { get; }

    /// <summary>Gets the mesh, or null if there is nothing to draw.</summary>
    MeshBase? Mesh { get; }

    /// <summary>
    /// Gets the materials, one per sub-mesh. Additional materials draw the last sub-mesh again; sub-meshes with a null material
    /// are not drawn.
    /// </summary>
    ReadOnlySpan<Material?> Materials { get; }
    MaterialPropertyBlock? Properties { get; }
    DrawableTraits Traits { get; }

    /// <summary>
    /// Gets the primary sorting key. Objects with higher keys are drawn later. It consists of four 16-bit values, from the
    /// highest: sorting layer, order in the layer, canvas number, order in the canvas. It is 0 for most objects.
    /// </summary>
    ulong SortingKey { get; }

    /// <summary>Sets the data that shaders can read about the object, except its transform and lights.</summary>
    void Describe(ref ObjectData data);

    /// <summary>
    /// Called for each camera that sees the object or its shadow, if the object has the trait
    /// <see cref="DrawableTraits.NeedsPreparation"/>. The transform can be changed for this camera.
    /// </summary>
    void Prepare(Camera camera, ref Matrix4x4 localToWorld);
}

[Flags]
enum DrawableTraits : byte
{
    None = 0,
    CastsShadows = 1,

    /// <summary>The object itself is invisible, but casts shadows.</summary>
    ShadowsOnly = 2,

    /// <summary>Motion vectors include the movement of the object, not only that of the camera.</summary>
    HasMotion = 4,
    NeedsPreparation = 8,

    /// <summary>
    /// The object has several materials, its own property values, a sorting key or a previous material, which makes drawing
    /// slower.
    /// </summary>
    HasSpecialData = 16,

    /// <summary>The transform reverses the winding order of triangles. The renderer table sets this flag.</summary>
    Mirrored = 32,

    /// <summary>The distance for sorting is measured to the object's position instead of the center of its bounds.</summary>
    SortsByPosition = 64,

    /// <summary>The visible content does not follow the object, so the local bounds change when the object moves.</summary>
    InWorldSpace = 128,
}
