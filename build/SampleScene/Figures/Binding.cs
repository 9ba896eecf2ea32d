using Engine;

namespace SampleScene.Figures;

/// <summary>
/// Calculates the bone weights of a mesh. Each vertex starts with the nearest bone. The weights are then smoothed along the
/// surface, so that an arm moves the shoulder but not the hip next to it.
/// </summary>
sealed class Binding
{
    readonly int[] bones;

    public Binding(Part part, Vector3[] places, int[] triangles)
    {
        bones = [.. Enumerable.Range(0, Bones.All.Count).Where(bone => part.Follows(Bones.All[bone]))];
        Shares = [.. places.AsParallel().AsOrdered().Select(Nearest)];
        if (bones.Length > 1)
            Spread(places.Length, triangles, part.Softness / part.Cell);
        // Expand the weights from the bones of the part to all bones.
        Shares = Array.ConvertAll(
            Shares,
            own =>
            {
                var all = new float[Bones.All.Count];
                for (int i = 0; i < bones.Length; i++)
                    all[bones[i]] = own[i];
                return all;
            }
        );
    }

    /// <summary>Gets the weight of each bone for each vertex.</summary>
    public float[][] Shares { get; private set; }

    /// <summary>Returns the four bones with the largest weights.</summary>
    public static BoneWeight Strongest(float[] shares)
    {
        int[] best = [.. Enumerable.Range(0, shares.Length).OrderByDescending(bone => shares[bone]).Take(4)];
        float sum = best.Sum(bone => shares[bone]);
        return new()
        {
            boneIndex0 = best[0],
            boneIndex1 = best[1],
            boneIndex2 = best[2],
            boneIndex3 = best[3],
            weight0 = shares[best[0]] / sum,
            weight1 = shares[best[1]] / sum,
            weight2 = shares[best[2]] / sum,
            weight3 = shares[best[3]] / sum,
        };
    }

    float[] Nearest(Vector3 place)
    {
        int nearest = 0;
        float shortest = float.MaxValue;
        for (int i = 0; i < bones.Length; i++)
        {
            Bone bone = Bones.All[bones[i]];
            Vector3 way = bone.End - bone.Place;
            float along = Math.Clamp(Vector3.Dot(place - bone.Place, way) / MathF.Max(way.sqrMagnitude, 1e-8f), 0f, 1f);
            float distance = (place - bone.Place - way * along).magnitude / Thickness(bone.Name);
            if (distance < shortest)
                (nearest, shortest) = (i, distance);
        }
        var shares = new float[bones.Length];
        shares[nearest] = 1f;
        return shares;
    }

    /// <summary>Returns a factor for the range of a bone. Thick body parts have a larger range than thin ones.</summary>
    static float Thickness(string bone) =>
        bone switch
        {
            "Hips" or "Spine" or "Chest" or "UpperChest" or "Head" => 1.5f,
            _ when bone.StartsWith("Shoulder") => 0.9f,
            _ => 1f,
        };

    /// <summary>Smooths the weights.</summary>
    /// <param name="reach">The range in triangles.</param>
    void Spread(int vertices, int[] triangles, float reach)
    {
        // Each edge belongs to two triangles, once in each direction.
        var near = new List<int>[vertices];
        for (int i = 0; i < triangles.Length; i++)
            (near[triangles[i]] ??= new(6)).Add(triangles[i % 3 == 2 ? i - 2 : i + 1]);
        int[][] neighbours = Array.ConvertAll(near, list => list?.ToArray() ?? []);
        for (int round = (int)(reach * reach); round > 0; round--)
            Spread(neighbours);
    }

    void Spread(int[][] neighbours)
    {
        var next = new float[Shares.Length][];
        Parallel.For(
            0,
            next.Length,
            i =>
            {
                var sum = new float[bones.Length];
                float share = 0.5f / Math.Max(neighbours[i].Length, 1);
                for (int b = 0; b < sum.Length; b++)
                    sum[b] = Shares[i][b] * (neighbours[i].Length == 0 ? 1f : 0.5f);
                foreach (int near in neighbours[i])
                    for (int b = 0; b < sum.Length; b++)
                        sum[b] += Shares[near][b] * share;
                next[i] = sum;
            }
        );
        Shares = next;
    }
}
