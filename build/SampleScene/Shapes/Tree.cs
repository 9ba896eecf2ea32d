using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Creates trees and bushes: a trunk with bark (first sub-mesh) and flat pieces of foliage (second sub-mesh). The normals of
/// the foliage point away from the center of the crown, so that the crown is lit like a single soft object.
/// </summary>
static class Tree
{
    /// <summary>
    /// Returns the number of pieces of foliage that a single piece replaces. Each coarser mesh has half as many pieces at the
    /// same positions, but larger ones, so that the transition is hardly visible.
    /// </summary>
    static int ShareOf(MeshBuilder builder) => 1 << builder.Step;

    public static Mesh Broadleaf(string name, int seed, float height) =>
        MeshBuilder.InSteps(name, 3, builder => AddBroadleaf(builder, seed, height));

    static void AddBroadleaf(MeshBuilder builder, int seed, float height)
    {
        var random = new Random(seed);
        float Next(float size) => (random.NextSingle() - 0.5f) * size;
        Vector3 lean = new(Next(0.8f), 0f, Next(0.8f));
        float trunk = height * 0.42f;
        float girth = height * 0.028f;
        builder.Tube(
            [
                (new(0f, -0.6f, 0f), girth * 1.7f),
                (new(0f, 0.4f, 0f), girth * 1.1f),
                (lean * 0.5f + Vector3.up * trunk * 0.6f, girth * 0.85f),
                (lean + Vector3.up * trunk * 1.4f, girth * 0.35f),
            ],
            6,
            1.2f
        );
        Vector3 crown = lean + Vector3.up * (height * 0.66f);
        Vector3 size = new(height * 0.32f, height * 0.33f, height * 0.32f);
        int limbs = 5;
        for (int i = 0; i < limbs; i++)
        {
            var (sin, cos) = MathF.SinCos((i + random.NextSingle() * 0.6f) * MathF.Tau / limbs);
            Vector3 from = lean * 0.8f + Vector3.up * (trunk * (0.75f + 0.5f * random.NextSingle()));
            Vector3 to = crown + new Vector3(cos * size.x, Next(size.y), sin * size.z) * 0.75f;
            Vector3 bend = Vector3.Lerp(from, to, 0.5f) + Vector3.up * 0.3f;
            // In coarse meshes, the foliage hides the branches.
            if (builder.Step < 2)
                builder.Tube([(from, girth * 0.45f), (bend, girth * 0.3f), (to, girth * 0.08f)], 4, 1.2f);
        }

        builder.Part = 1;
        int share = ShareOf(builder);
        int count = (int)(height * 12f);
        for (int i = 0; i < count; i++)
        {
            // Distribute the pieces evenly on a sphere, most of them near its surface.
            float y = 1f - 2f * (i + 0.5f) / count;
            var (sin, cos) = MathF.SinCos(i * 2.399963f);
            float around = MathF.Sqrt(1f - y * y);
            Vector3 way = new(cos * around, y, sin * around);
            float reach =
                (0.6f + 0.4f * MathF.Sqrt(random.NextSingle()))
                * (0.88f + 0.2f * MathF.Sin(way.x * 5f + seed) * MathF.Cos(way.z * 4f + way.y * 3f));
            Vector3 place = crown + Vector3.Scale(way, size) * reach;
            AddPiece(
                builder,
                place,
                crown,
                height * 0.175f * (0.75f + random.NextSingle() * 0.5f),
                random,
                i % share == 0 ? share : 0
            );
        }
    }

    public static Mesh Fir(string name, int seed, float height)
    {
        Mesh fir = MeshBuilder.InSteps(name, 3, builder => AddFir(builder, seed, height));
        // This mesh has a solid outline instead of branches, so only use it at a great distance.
        fir.coarser!.coarserFrom = 1.6f;
        return fir;
    }

    static void AddFir(MeshBuilder builder, int seed, float height)
    {
        var random = new Random(seed);
        var foot = (new Vector3(0f, -0.6f, 0f), height * 0.024f);
        if (builder.Step > 1)
        {
            // A higher trunk would be visible outside the branches, which meet at the center.
            builder.Tube([foot, (Vector3.up * (height * 0.1f), height * 0.02f)], 6, 1.2f);
            builder.Part = 1;
            AddSkirts(builder, height);
            return;
        }
        // The trunk ends at the highest branches.
        builder.Tube([foot, (Vector3.up * (height * 0.98f), 0.02f)], 6, 1.2f);
        builder.Part = 1;
        int share = ShareOf(builder);
        int rings = (int)(height * 0.9f);
        // Use wider branches if there are fewer.
        float spread = 0.52f * MathF.Pow(share, 0.6f);
        for (int ring = 0; ring < rings; ring++)
        {
            // Short branches are closer together. All branches point down, because the trunk would be visible between
            // horizontal ones.
            float up = MathF.Pow((ring + 0.5f) / rings, 0.75f);
            float y = height * (0.12f + 0.88f * up);
            float length = Reach(height, up);
            int count = Math.Max((4 + (int)(3f * (1f - up))) / share, 3);
            float turn = random.NextSingle() * 360f;
            for (int i = 0; i < count; i++)
            {
                float angle = turn + i * 360f / count + random.NextSingle() * 15f;
                var pose = Quaternion.Euler(30f + 12f * (1f - up) + random.NextSingle() * 8f, angle, 0f);
                Vector3 ahead = pose * Vector3.forward * (length * (0.85f + 0.3f * random.NextSingle()));
                Vector3 side = pose * Vector3.right * (length * spread);
                Vector3 root = Vector3.up * y;
                Vector3 normal = (ahead.normalized * 0.45f + Vector3.up).normalized;
                builder.Color = Color.white * (0.6f + 0.4f * up);
                builder.Quad(
                    builder.Add(root - side, normal, new(0f, 0f)),
                    builder.Add(root + ahead - side, normal, new(0f, 1f)),
                    builder.Add(root + ahead + side, normal, new(1f, 1f)),
                    builder.Add(root + side, normal, new(1f, 0f))
                );
            }
        }
    }

    /// <summary>Returns the length of a fir's branches at a fraction of its height.</summary>
    static float Reach(float height, float up) => height * 0.25f * MathF.Pow(1f - up, 0.8f) + 0.35f;

    /// <summary>
    /// Adds the branches of a distant fir: crossed vertical planes with the outline of an entire tree, one above the other,
    /// without visible gaps.
    /// </summary>
    static void AddSkirts(MeshBuilder builder, float height)
    {
        const int Rings = 5;
        int sides = builder.Step > 2 ? 2 : 3;
        for (int ring = 0; ring < Rings; ring++)
        {
            float up = (float)ring / Rings;
            Vector3 foot = Vector3.up * (height * (0.02f + 0.8f * up));
            Vector3 top = foot + Vector3.up * (height * 0.34f);
            builder.Color = Color.white * (0.42f + 0.35f * up);
            for (int i = 0; i < sides; i++)
            {
                Vector3 side = Quaternion.Euler(0f, (i + ring * 0.4f) * 180f / sides, 0f) * Vector3.right;
                Vector3 half = side * Reach(height, up);
                Vector3 right = (side * 0.45f + Vector3.up).normalized;
                Vector3 left = (side * -0.45f + Vector3.up).normalized;
                builder.Quad(
                    builder.Add(foot - half, left, new(0f, 0f)),
                    builder.Add(top - half * 0.4f, left, new(0f, 1f)),
                    builder.Add(top + half * 0.4f, right, new(1f, 1f)),
                    builder.Add(foot + half, right, new(1f, 0f))
                );
            }
            AddRoof(builder, Vector3.Lerp(foot, top, 0.4f), ring * 70f, Reach(height, up) * 0.9f);
        }
    }

    /// <summary>
    /// Adds a horizontal branch with the width of the tree, because the vertical ones are not visible from above.
    /// </summary>
    static void AddRoof(MeshBuilder builder, Vector3 middle, float turn, float reach)
    {
        var pose = Quaternion.Euler(0f, turn, 0f);
        Vector3 ahead = pose * Vector3.forward * reach;
        Vector3 side = pose * Vector3.right * reach;
        builder.Quad(
            builder.Add(middle - ahead - side, Vector3.up, new(0f, 0f)),
            builder.Add(middle + ahead - side, Vector3.up, new(0f, 1f)),
            builder.Add(middle + ahead + side, Vector3.up, new(1f, 1f)),
            builder.Add(middle - ahead + side, Vector3.up, new(1f, 0f))
        );
    }

    /// <summary>Creates a bush, which only has foliage.</summary>
    public static Mesh Bush(string name, int seed) => MeshBuilder.InSteps(name, 2, builder => AddBush(builder, seed));

    static void AddBush(MeshBuilder builder, int seed)
    {
        var random = new Random(seed);
        int share = ShareOf(builder);
        const int Count = 30;
        for (int i = 0; i < Count; i++)
        {
            float y = 1f - 1.1f * (i + 0.5f) / Count;
            var (sin, cos) = MathF.SinCos(i * 2.399963f);
            float around = MathF.Sqrt(1f - y * y);
            Vector3 way = new(cos * around, y, sin * around);
            AddPiece(
                builder,
                Vector3.Scale(way, new(0.75f, 0.7f, 0.75f)) + Vector3.up * 0.2f,
                default,
                0.8f,
                random,
                i % share == 0 ? share : 0
            );
        }
    }

    /// <summary>
    /// Adds a square piece of foliage that approximately faces outward. Its normals are those of a round crown around
    /// <paramref name="middle"/>.
    /// </summary>
    /// <param name="share">The number of pieces that this piece replaces, or 0 to omit the piece.</param>
    static void AddPiece(MeshBuilder builder, Vector3 place, Vector3 middle, float size, Random random, int share)
    {
        Vector3 outward = (place - middle).normalized;
        Vector3 facing =
            outward + new Vector3(random.NextSingle() - 0.5f, random.NextSingle() - 0.2f, random.NextSingle() - 0.5f) * 1.3f;
        Quaternion pose = Quaternion.LookRotation(facing * -1f) * Quaternion.Euler(0f, 0f, random.NextSingle() * 360f);
        if (share == 0)
            return;
        size *= MathF.Sqrt(share);
        Vector3 right = pose * Vector3.right * (size * 0.5f);
        Vector3 up = pose * Vector3.up * (size * 0.5f);
        int Corner(Vector3 corner, float u, float v)
        {
            Vector3 normal = ((corner - middle).normalized + Vector3.up * 0.25f).normalized;
            // Foliage at the bottom and inside the crown receives less light.
            builder.Color = Color.white * (0.55f + 0.45f * Mathf.Clamp01(0.5f + (corner - middle).normalized.y * 0.6f));
            return builder.Add(corner, normal, new(u, v));
        }
        builder.Quad(
            Corner(place - right - up, 0f, 0f),
            Corner(place - right + up, 0f, 1f),
            Corner(place + right + up, 1f, 1f),
            Corner(place + right - up, 1f, 0f)
        );
    }
}
