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
    readonly int[] substitutes;
    readonly Matrix4x4[] worldMatrices;
    readonly float[] matrixMemory;

    public BonePalette(SkinnedMeshRenderer renderer, Mesh mesh, Transform?[] bones)
    {
        this.renderer = renderer.transform;
        bindposes = mesh.bindposes;
        this.bones = new Transform?[bindposes.Length];
        bones.AsSpan(0, Math.Min(bones.Length, bindposes.Length)).CopyTo(this.bones);
        substitutes = [.. Enumerable.Range(0, bindposes.Length)];
        worldMatrices = new Matrix4x4[bindposes.Length + 1];
        matrixMemory = VertexSkinner.AllocateMatrices(worldMatrices.Length, out Matrix4x4* matrices);
        Matrices = matrices;
        matrices[bindposes.Length] = Matrix4x4.identity;
    }

    /// <summary>Gets the matrices of all bones, followed by the identity for vertices without a bone.</summary>
    public Matrix4x4* Matrices { get; }

    /// <summary>Updates the stored transforms of the bones and the renderer. Returns false if nothing has moved.</summary>
    public bool UpdateTransforms()
    {
        bool hasMoved = TryUpdate(ref worldMatrices[^1], renderer.World);
        for (int i = 0; i < bones.Length; i++)
        {
            if (substitutes[i] != i)
                continue;
            if (!bones[i].Exists())
            {
                FindSubstitutes();
                UpdateTransforms();
                return true;
            }
            hasMoved |= TryUpdate(ref worldMatrices[i], bones[i]!.World);
        }
        return hasMoved;
    }

    /// <summary>Calculates the matrices from the stored transforms. The method can be called on any thread.</summary>
    public void Compute()
    {
        Compute(worldMatrices[^1].inverse, new(Matrices, worldMatrices.Length));
        GC.KeepAlive(matrixMemory);
    }

    /// <summary>Calculates the matrices for another target space than that of the renderer.</summary>
    public void Compute(in Matrix4x4 fromWorld, Span<Matrix4x4> results)
    {
        for (int i = 0; i < substitutes.Length; i++)
            if (substitutes[i] == i)
                results[i] = fromWorld * worldMatrices[i] * bindposes[i];
        for (int i = 0; i < substitutes.Length; i++)
            if (substitutes[i] != i)
                results[i] = results[substitutes[i]];
    }

    static bool TryUpdate(ref Matrix4x4 storedMatrix, in Matrix4x4 current)
    {
        if (storedMatrix.Equals(current))
            return false;
        storedMatrix = current;
        return true;
    }

    void FindSubstitutes()
    {
        var missing = new List<int>();
        for (int i = 0; i < bones.Length; i++)
        {
            substitutes[i] = i;
            if (!bones[i].Exists())
                missing.Add(i);
        }
        foreach (int i in missing)
            substitutes[i] = FindNearest(i);
        Debug.LogWarning(
            $"{missing.Count} of {bones.Length} bones are missing. Their vertices follow the nearest existing bones.",
            renderer
        );
    }

    /// <summary>
    /// Returns the existing bone that is nearest in the bind pose, or the index after the last bone if none exists.
    /// </summary>
    int FindNearest(int bone)
    {
        Vector3 origin = bindposes[bone].inverse.GetColumn(3);
        int nearest = bones.Length;
        float minDistance = float.PositiveInfinity;
        for (int i = 0; i < bones.Length; i++)
        {
            float distance = ((Vector3)bindposes[i].inverse.GetColumn(3) - origin).sqrMagnitude;
            if (!bones[i].Exists() || !(distance < minDistance))
                continue;
            (nearest, minDistance) = (i, distance);
        }
        return nearest;
    }
}
