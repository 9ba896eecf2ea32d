namespace Engine.Rendering;

/// <summary>
/// What the renderer table asks of everything that cameras can draw: a mesh at a place with one material a sub-mesh.
/// Renderers that make their mesh anew for each camera, or that move bones, do so in <see cref="Prepare"/>.
/// </summary>
interface IDrawable
{
    /// <summary>The box around the drawn mesh, in the object's own space.</summary>
    Bounds LocalBounds { get; }
    int Layer { get; }

    /// <summary>Null while there is nothing to draw.</summary>
    MeshBase? Mesh { get; }

    /// <summary>One a sub-mesh; further ones draw the last sub-mesh again, empty ones nothing.</summary>
    ReadOnlySpan<Material?> Materials { get; }
    MaterialPropertyBlock? Properties { get; }
    DrawableTraits Traits { get; }

    /// <summary>
    /// Decides between draws before anything else does: higher ones are drawn later. 16 bits each, from the top: sorting layer,
    /// order in it, canvas, place in the canvas. 0 for most.
    /// </summary>
    ulong SortingKey { get; }

    /// <summary>Fills what shaders can read about the object, except its place and its lights.</summary>
    void Describe(ref ObjectData data);

    /// <summary>
    /// Called for each camera that sees the object, when it has the trait for it. The place may be changed for this camera's
    /// picture.
    /// </summary>
    void Prepare(Camera camera, ref Matrix4x4 place);
}

[Flags]
enum DrawableTraits : byte
{
    None = 0,
    CastsShadows = 1,

    /// <summary>Seen by lights only.</summary>
    ShadowsOnly = 2,

    /// <summary>Motion vectors tell its own motion, not only the camera's.</summary>
    HasMotion = 4,
    Prepares = 8,

    /// <summary>Has more than one part, or values of its own: drawn the longer way.</summary>
    Special = 16,

    /// <summary>Its place turns triangles inside out: the table finds that out.</summary>
    Mirrored = 32,

    /// <summary>Its distance is that of its place, not that of the middle of its box.</summary>
    SortsByPlace = 64,

    /// <summary>What it shows stays where it is when the object moves, so that its box is another one then.</summary>
    InWorld = 128,
}
