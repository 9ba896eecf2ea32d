namespace Engine.Animation;

/// <summary>
/// Where the bones of a skinned mesh have come to: matrices that lead from the place of a vertex in the mesh to its place now, both in the
/// space of the renderer. What hangs on a missing bone follows the nearest one, so that the figure stays whole.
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

    /// <summary>One a bone, and one more for what no bone moves.</summary>
    public Matrix4x4* Matrices { get; }

    /// <summary>Notes where the bones and the renderer are. False when they are where they were.</summary>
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

    /// <summary>Computes the matrices from what was noted; it may run on any thread.</summary>
    public void Compute()
    {
        Compute(places[^1].inverse, new(Matrices, places.Length));
        GC.KeepAlive(room);
    }

    /// <summary>The same in another space than the renderer's.</summary>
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
            $"{missing.Count} of {bones.Length} bones are missing; what hangs on them follows the nearest ones",
            renderer
        );
    }

    /// <summary>The bone that exists and was nearest when the mesh was made; the place behind the last one if none is left.</summary>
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
