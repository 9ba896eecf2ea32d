using Engine;

namespace SampleScene.Characters;

/// <summary>
/// Calculates the bone weights of a mesh. Each vertex starts with the nearest bone. The weights are then smoothed along the
/// surface, so that an arm moves the shoulder but not the hip next to it.
/// </summary>
sealed class SkinWeights
{
    readonly int[] bones;

    public SkinWeights(CharacterPart part, Vector3[] positions, int[] triangles)
    {
        bones = [.. Enumerable.Range(0, Skeleton.All.Count).Where(bone => part.IsMovedBy(Skeleton.All[bone]))];
        Weights = [.. positions.AsParallel().AsOrdered().Select(GetInitialWeights)];
        if (bones.Length > 1)
            Smooth(positions.Length, triangles, part.BlendDistance / part.CellSize);
        // Expand the weights from the bones of the part to all bones.
        Weights = Array.ConvertAll(
            Weights,
            partWeights =>
            {
                var allWeights = new float[Skeleton.All.Count];
                for (int i = 0; i < bones.Length; i++)
                    allWeights[bones[i]] = partWeights[i];
                return allWeights;
            }
        );
    }

    /// <summary>Gets the weight of each bone for each vertex.</summary>
    public float[][] Weights { get; private set; }

    /// <summary>Returns the four bones with the largest weights. Their weights are scaled, so that the sum is 1.</summary>
    public static BoneWeight GetStrongest(float[] weights)
    {
        int[] best = [.. Enumerable.Range(0, weights.Length).OrderByDescending(bone => weights[bone]).Take(4)];
        float sum = best.Sum(bone => weights[bone]);
        return new()
        {
            boneIndex0 = best[0],
            boneIndex1 = best[1],
            boneIndex2 = best[2],
            boneIndex3 = best[3],
            weight0 = weights[best[0]] / sum,
            weight1 = weights[best[1]] / sum,
            weight2 = weights[best[2]] / sum,
            weight3 = weights[best[3]] / sum,
        };
    }

    float[] GetInitialWeights(Vector3 position)
    {
        int nearest = 0;
        float minDistance = float.MaxValue;
        for (int i = 0; i < bones.Length; i++)
        {
            Bone bone = Skeleton.All[bones[i]];
            Vector3 boneVector = bone.End - bone.Start;
            float fraction = Math.Clamp(
                Vector3.Dot(position - bone.Start, boneVector) / MathF.Max(boneVector.sqrMagnitude, 1e-8f),
                0f,
                1f
            );
            float distance = (position - bone.Start - boneVector * fraction).magnitude / GetThickness(bone.Name);
            if (distance < minDistance)
                (nearest, minDistance) = (i, distance);
        }
        var weights = new float[bones.Length];
        weights[nearest] = 1f;
        return weights;
    }

    /// <summary>Returns a factor for the range of a bone. Thick body parts have a larger range than thin ones.</summary>
    static float GetThickness(string bone) =>
        bone switch
        {
            "Hips" or "Spine" or "Chest" or "UpperChest" or "Head" => 1.5f,
            _ when bone.StartsWith("Shoulder") => 0.9f,
            _ => 1f,
        };

    /// <summary>Blends the weights of neighboring vertices.</summary>
    /// <param name="range">The width of the transition between two bones, as a number of triangles.</param>
    void Smooth(int vertices, int[] triangles, float range)
    {
        // Each edge belongs to two triangles, once in each direction.
        var neighborLists = new List<int>[vertices];
        for (int i = 0; i < triangles.Length; i++)
            (neighborLists[triangles[i]] ??= new(6)).Add(triangles[i % 3 == 2 ? i - 2 : i + 1]);
        int[][] neighbors = Array.ConvertAll(neighborLists, list => list?.ToArray() ?? []);
        for (int pass = (int)(range * range); pass > 0; pass--)
            Smooth(neighbors);
    }

    void Smooth(int[][] neighbors)
    {
        var smoothed = new float[Weights.Length][];
        Parallel.For(
            0,
            smoothed.Length,
            i =>
            {
                var sum = new float[bones.Length];
                float neighborWeight = 0.5f / Math.Max(neighbors[i].Length, 1);
                for (int b = 0; b < sum.Length; b++)
                    sum[b] = Weights[i][b] * (neighbors[i].Length == 0 ? 1f : 0.5f);
                foreach (int neighbor in neighbors[i])
                    for (int b = 0; b < sum.Length; b++)
                        sum[b] += Weights[neighbor][b] * neighborWeight;
                smoothed[i] = sum;
            }
        );
        Weights = smoothed;
    }
}
