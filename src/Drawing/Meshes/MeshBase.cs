using Engine.Rendering;

namespace Engine;

/// <summary>
/// Vertices on the device and what is drawn between them, in one or more parts: what renderers show and draws are handed. It
/// knows the renderers that show it, which hear when its size or the number of its parts changes.
/// </summary>
[ScriptApi]
public abstract class MeshBase : NativeObject
{
    private protected MeshBase() { }

    public abstract int subMeshCount { get; set; }

    /// <summary>The box around the vertices, in the mesh's own space.</summary>
    public abstract Bounds bounds { get; set; }

    /// <summary>What is drawn in the mesh's place from afar, where the picture is to cost little.</summary>
    internal MeshBase? Coarser { get; private protected set; }

    /// <summary>The share of the usual distance from which on <see cref="Coarser"/> is drawn.</summary>
    internal float CoarserFrom { get; private protected set; } = 1f;

    /// <summary>
    /// What is drawn of the mesh at a distance. Each form is drawn over a range that is longer than that of the one before.
    /// </summary>
    /// <param name="distance">That of the nearest side.</param>
    /// <param name="coarseDistance">From there on the first coarser form takes over; 0: none does.</param>
    internal MeshBase FormAt(float distance, float coarseDistance)
    {
        const float Longer = 2.2f;
        MeshBase form = this;
        for (; coarseDistance > 0f && form.Coarser is { } coarser && coarser.Exists(); coarseDistance *= Longer)
        {
            if (distance <= coarseDistance * form.CoarserFrom)
                break;
            form = coarser;
        }
        return form;
    }

    /// <summary>The same for what throws its shadow into the tile that is being drawn: that is not looked at as closely.</summary>
    /// <param name="size">How far the object reaches from its middle.</param>
    internal virtual MeshBase ShadowFormAt(float distance, float size, float coarseDistance) =>
        FormAt(distance, coarseDistance * ViewDetail.ShadowShare);

    /// <summary>The first of the entries that show the mesh; they lead to each other.</summary>
    internal DrawableEntry? ShownBy { get; set; }

    /// <summary>The renderer table has yet to take notice of another size or number of parts.</summary>
    internal bool IsReshaped { get; set; }

    /// <summary>Its vertices stand elsewhere than in the last frame, wherever the object is.</summary>
    internal virtual bool HasMotion => false;

    /// <summary>For how many frames its vertices have stood where they are.</summary>
    internal virtual long FramesAtRest => long.MaxValue;

    /// <summary>Binds the mesh for drawing and tells where the sub-mesh lies; false when there is nothing to draw.</summary>
    internal abstract bool Bind(int subMesh, out IndexRange range);

    /// <summary>The same number for meshes whose vertices drivers read alike.</summary>
    internal abstract int Form { get; }

    /// <summary>Lets a vertex array read the same channels, on any thread.</summary>
    internal abstract Action<uint> Channels { get; }

    private protected void ShapeChanged()
    {
        if (ShownBy is not null && !IsReshaped)
            RendererTable.NoteShape(this);
    }
}
