namespace Engine.Animation;

/// <summary>
/// The matrices of the bones of a skinned mesh. They transform vertices from the bind pose to the current pose, in the space of
/// the renderer. Vertices of a missing bone follow the nearest existing bone, so that the character stays in one piece.
/// </summary>
sealed unsafe class BonePalette
{
    readonly Transform renderer;
    readonly Transform?[] bones;
    readonly Matrix4x4[] bindposes;
    readonly int[] leaders;
    readonly Matrix4x4[] places;
    readonly float[] room;

    public BonePalette(SkinnedMeshRenderer renderer, Mesh mesh, Transform?[] bones)
    {
        this.renderer = renderer.transform;
        bindposes = mesh.bindposes;
        this.bones = new Transform?[bindposes.Length];
        bones.AsSpan(0, Math.Min(bones.Length, bindposes.Length)).CopyTo(this.bones);
        leaders = [.. Enumerable.Range(0, bindposes.Length)];
        places = new Matrix4x4[bindposes.Length + 1];
        room = Skin.MakeRoom(places.Length, out Matrix4x4* matrices);
        Matrices = matrices;
        matrices[bindposes.Length] = Matrix4x4.identity;
    }

    /// <summary>Gets the matrices of all bones, followed by the identity for vertices without a bone.</summary>
    public Matrix4x4* Matrices { get; }

    /// <summary>Updates the stored transforms of the bones and the renderer. Returns false if nothing has moved.</summary>
    public bool Follow()
    {
        bool moved = Note(ref places[^1], renderer.World);
        for (int i = 0; i < bones.Length; i++)
        {
            if (leaders[i] != i)
                continue;
            if (!bones[i].Exists())
            {
                FindLeaders();
                Follow();
                return true;
            }
            moved |= Note(ref places[i], bones[i]!.World);
        }
        return moved;
    }

    /// <summary>Calculates the matrices from the stored transforms. The method can be called on any thread.</summary>
    public void Compute()
    {
        Compute(places[^1].inverse, new(Matrices, places.Length));
        GC.KeepAlive(room);
    }

    /// <summary>Calculates the matrices for another target space than that of the renderer.</summary>
    public void Compute(in Matrix4x4 fromWorld, Span<Matrix4x4> into)
    {
        for (int i = 0; i < leaders.Length; i++)
            if (leaders[i] == i)
                into[i] = fromWorld * places[i] * bindposes[i];
        for (int i = 0; i < leaders.Length; i++)
            if (leaders[i] != i)
                into[i] = into[leaders[i]];
    }

    static bool Note(ref Matrix4x4 known, in Matrix4x4 place)
    {
        if (known.Equals(place))
            return false;
        known = place;
        return true;
    }

    void FindLeaders()
    {
        var missing = new List<int>();
        for (int i = 0; i < bones.Length; i++)
        {
            leaders[i] = i;
            if (!bones[i].Exists())
                missing.Add(i);
        }
        foreach (int i in missing)
            leaders[i] = Nearest(i);
        Debug.LogWarning(
            $"{missing.Count} of {bones.Length} bones are missing. Their vertices follow the nearest existing bones.",
            renderer
        );
    }

    /// <summary>
    /// Returns the existing bone that is nearest in the bind pose, or the index after the last bone if none exists.
    /// </summary>
    int Nearest(int bone)
    {
        Vector3 origin = bindposes[bone].inverse.GetColumn(3);
        int nearest = bones.Length;
        float shortest = float.PositiveInfinity;
        for (int i = 0; i < bones.Length; i++)
        {
            float distance = ((Vector3)bindposes[i].inverse.GetColumn(3) - origin).sqrMagnitude;
            if (!bones[i].Exists() || !(distance < shortest))
                continue;
            (nearest, shortest) = (i, distance);
        }
        return nearest;
    }
}
