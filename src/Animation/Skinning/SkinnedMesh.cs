namespace Engine.Animation;

/// <summary>
/// The skinned mesh of a <see cref="SkinnedMeshRenderer"/> in all its levels of detail, which share the same bones. Between
/// <see cref="Begin"/> and <see cref="UpdateBounds"/>, the vertices can be transformed on any thread.
/// </summary>
sealed class SkinnedMesh
{
    readonly BonePalette palette;
    readonly Transform renderer;

    /// <summary>The levels of detail, starting with the finest.</summary>
    readonly List<SkinnedMeshLevel> levels = [];
    Bounds vertexBounds;
    int updateFrame = -1;
    int visibleFrame = -1;

    public SkinnedMesh(SkinnedMeshRenderer renderer, Mesh source, Transform?[] bones)
    {
        this.renderer = renderer.transform;
        palette = new(renderer, source, bones);
        for (SkinnedMeshLevel? level = new(source, TransformNow); level is not null; level = level.Coarser)
            levels.Add(level);
    }

    public StreamMesh Mesh => levels[0].Mesh;

    /// <summary>Gets whether the source meshes are unchanged.</summary>
    public bool IsCurrent => levels.TrueForAll(static level => level.IsCurrent);

    /// <summary>
    /// Updates the positions of the bones. Returns whether they have moved, so that the vertices must be transformed.
    /// </summary>
    public bool Begin()
    {
        updateFrame = Time.frameCount;
        if (!palette.UpdateTransforms())
            return false;
        foreach (SkinnedMeshLevel level in levels)
            level.Begin();
        return true;
    }

    public unsafe void TransformVertices()
    {
        palette.Compute();
        vertexBounds = levels[0].Vertices.GetBounds(palette.Matrices);
        foreach (SkinnedMeshLevel level in levels)
            level.Write(palette.Matrices);
    }

    public void UpdateBounds()
    {
        // Add some margin, so that the bounds do not change in every frame.
        if (
            Mesh.bounds.Contains(vertexBounds.min)
            && Mesh.bounds.Contains(vertexBounds.max)
            && Mesh.bounds.size.sqrMagnitude < vertexBounds.size.sqrMagnitude * 2f
        )
            return;
        Mesh.bounds = new(vertexBounds.center, vertexBounds.size * 1.2f);
    }

    /// <summary>
    /// Marks the character as visible to a camera or in a shadow. Returns true for the first call in each frame.
    /// </summary>
    public bool MarkVisible()
    {
        bool isFirst = visibleFrame != Time.frameCount;
        visibleFrame = Time.frameCount;
        return isFirst;
    }

    /// <summary>
    /// Creates a normal mesh from the current pose. It is in the space of the renderer's object, but without the object's scale.
    /// </summary>
    /// <param name="useDrawnLevel">Whether to use the level of detail that was last drawn instead of the finest.</param>
    public void Bake(Mesh result, bool useDrawnLevel)
    {
        SkinnedMeshLevel level = useDrawnLevel ? levels.Find(static level => level.WasDrawnRecently) ?? levels[^1] : levels[0];
        if (palette.UpdateTransforms())
            levels.ForEach(static level => level.IsOutdated = true);
        var matrices = new Matrix4x4[levels[0].Vertices.BoneCount + 1];
        Matrix4x4 toObject = Matrix4x4.TRS(renderer.position, renderer.rotation, Vector3.one).inverse;
        matrices[^1] = toObject * renderer.World;
        palette.Compute(toObject, matrices);
        level.Bake(result, matrices, isMirrored: matrices[0].lossyScale.x < 0f);
    }

    public void Free()
    {
        foreach (SkinnedMeshLevel level in levels)
            Object.Destroy(level.Mesh);
    }

    /// <summary>Transforms the vertices of a level of detail that is drawn although it was not updated in this frame.</summary>
    unsafe void TransformNow(SkinnedMeshLevel level)
    {
        // A destroyed character keeps its vertices for the rest of the frame, because its bones do not exist any more, either.
        if (!renderer.Exists())
            return;
        if (updateFrame != Time.frameCount && Begin())
            TransformVertices();
        if (!level.IsOutdated)
            return;
        level.AllocateVertices();
        palette.Compute();
        level.Write(palette.Matrices);
    }
}
