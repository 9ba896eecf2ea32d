namespace Engine.Animation;

/// <summary>
/// The skinned mesh of a <see cref="SkinnedMeshRenderer"/> in all its levels of detail, which share the same bones. Between
/// <see cref="Begin"/> and <see cref="End"/>, the vertices can be transformed on any thread.
/// </summary>
sealed class SkinnedFigure
{
    readonly BonePalette palette;
    readonly Transform renderer;

    /// <summary>The levels of detail, starting with the finest.</summary>
    readonly List<SkinnedForm> forms = [];
    Bounds reach;
    int followedIn = -1;
    int seenIn = -1;

    public SkinnedFigure(SkinnedMeshRenderer renderer, Mesh source, Transform?[] bones)
    {
        this.renderer = renderer.transform;
        palette = new(renderer, source, bones);
        for (SkinnedForm? form = new(source, WriteNow); form is not null; form = form.Coarser)
            forms.Add(form);
    }

    public StreamMesh Mesh => forms[0].Mesh;

    /// <summary>Gets whether the source meshes are unchanged.</summary>
    public bool IsCurrent => forms.TrueForAll(static form => form.IsCurrent);

    /// <summary>
    /// Updates the positions of the bones. Returns whether they have moved, so that the vertices must be transformed.
    /// </summary>
    public bool Begin()
    {
        followedIn = Time.frameCount;
        if (!palette.Follow())
            return false;
        foreach (SkinnedForm form in forms)
            form.Begin();
        return true;
    }

    public unsafe void Work()
    {
        palette.Compute();
        reach = forms[0].Vertices.Reach(palette.Matrices);
        foreach (SkinnedForm form in forms)
            form.Write(palette.Matrices);
    }

    public void End()
    {
        // Add some margin, so that the bounds do not change in every frame.
        if (
            Mesh.bounds.Contains(reach.min)
            && Mesh.bounds.Contains(reach.max)
            && Mesh.bounds.size.sqrMagnitude < reach.size.sqrMagnitude * 2f
        )
            return;
        Mesh.bounds = new(reach.center, reach.size * 1.2f);
    }

    /// <summary>
    /// Marks the character as visible to a camera or in a shadow. Returns true for the first call in each frame.
    /// </summary>
    public bool Show()
    {
        bool isFirst = seenIn != Time.frameCount;
        seenIn = Time.frameCount;
        return isFirst;
    }

    /// <summary>
    /// Creates a normal mesh from the current pose. It is in the space of the renderer's object, but without the object's scale.
    /// </summary>
    /// <param name="asSeen">Whether to use the level of detail that was last drawn instead of the finest.</param>
    public void Bake(Mesh into, bool asSeen)
    {
        SkinnedForm form = asSeen ? forms.Find(static form => form.WasJustDrawn) ?? forms[^1] : forms[0];
        if (palette.Follow())
            forms.ForEach(static form => form.IsStale = true);
        var matrices = new Matrix4x4[forms[0].Vertices.BoneCount + 1];
        Matrix4x4 toObject = Matrix4x4.TRS(renderer.position, renderer.rotation, Vector3.one).inverse;
        matrices[^1] = toObject * renderer.World;
        palette.Compute(toObject, matrices);
        form.Bake(into, matrices, isMirrored: matrices[0].lossyScale.x < 0f);
    }

    public void Free()
    {
        foreach (SkinnedForm form in forms)
            Object.Destroy(form.Mesh);
    }

    /// <summary>Transforms the vertices of a level of detail that is drawn unexpectedly.</summary>
    unsafe void WriteNow(SkinnedForm form)
    {
        // A destroyed character keeps its vertices for the rest of the frame, because its bones do not exist any more, either.
        if (!renderer.Exists())
            return;
        if (followedIn != Time.frameCount && Begin())
            Work();
        if (!form.IsStale)
            return;
        form.TakeMemory();
        palette.Compute();
        form.Write(palette.Matrices);
    }
}
