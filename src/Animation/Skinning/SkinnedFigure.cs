namespace Engine.Animation;

/// <summary>
/// What a <see cref="SkinnedMeshRenderer"/> shows: its mesh and the coarser forms of that, all moved by the same bones. The work on the
/// vertices may run on any thread, between <see cref="Begin"/> and <see cref="End"/>.
/// </summary>
sealed class SkinnedFigure
{
    readonly BonePalette palette;
    readonly Transform renderer;

    /// <summary>The finest comes first.</summary>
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

    /// <summary>False when a mesh has changed since.</summary>
    public bool IsCurrent => forms.TrueForAll(static form => form.IsCurrent);

    /// <summary>Looks where the bones are now. When they have moved, the answer is that there is work to do.</summary>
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
        // With room to spare, so that it need not change in every frame.
        if (
            Mesh.bounds.Contains(reach.min)
            && Mesh.bounds.Contains(reach.max)
            && Mesh.bounds.size.sqrMagnitude < reach.size.sqrMagnitude * 2f
        )
            return;
        Mesh.bounds = new(reach.center, reach.size * 1.2f);
    }

    /// <summary>A camera sees the figure or its shadow. The answer is true once a frame.</summary>
    public bool Show()
    {
        bool isFirst = seenIn != Time.frameCount;
        seenIn = Time.frameCount;
        return isFirst;
    }

    /// <summary>Makes a plain mesh of the pose, in the space of the renderer's object without its scale.</summary>
    /// <param name="asSeen">It is as fine as the figure was just drawn, and otherwise as fine as can be.</param>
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

    /// <summary>A form is drawn that was not expected.</summary>
    unsafe void WriteNow(SkinnedForm form)
    {
        // Those who are gone stay as they were for the rest of the frame: their bones do not exist either.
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
