using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Creates trees and bushes: a trunk with bark (first sub-mesh) and flat pieces of foliage (second sub-mesh). The normals of
/// the foliage point away from the center of the crown, so that the crown is lit like a single soft object.
/// </summary>
static class Tree
{
    /// <summary>
    /// Returns the number of pieces of foliage that a single piece replaces. Each coarser mesh has half as many, but larger
    /// pieces at the same positions, so that the transition is hardly visible.
    /// </summary>
    static int GetReplacedCount(MeshBuilder builder) => 1 << builder.DetailLevel;

    public static Mesh CreateBroadleaf(string name, int seed, float height) =>
        MeshBuilder.BuildWithDetailLevels(name, 3, builder => AddBroadleaf(builder, seed, height));

    static void AddBroadleaf(MeshBuilder builder, int seed, float height)
    {
        var random = new Random(seed);
        float Next(float size) => (random.NextSingle() - 0.5f) * size;
        Vector3 lean = new(Next(0.8f), 0f, Next(0.8f));
        float trunk = height * 0.42f;
        float girth = height * 0.028f;
        builder.AddTube(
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
        int branchCount = 5;
        for (int i = 0; i < branchCount; i++)
        {
            var (sin, cos) = MathF.SinCos((i + random.NextSingle() * 0.6f) * MathF.Tau / branchCount);
            Vector3 from = lean * 0.8f + Vector3.up * (trunk * (0.75f + 0.5f * random.NextSingle()));
            Vector3 to = crown + new Vector3(cos * size.x, Next(size.y), sin * size.z) * 0.75f;
            Vector3 bend = Vector3.Lerp(from, to, 0.5f) + Vector3.up * 0.3f;
            // In coarse meshes, the foliage hides the branches.
            if (builder.DetailLevel < 2)
                builder.AddTube([(from, girth * 0.45f), (bend, girth * 0.3f), (to, girth * 0.08f)], 4, 1.2f);
        }

        builder.SubMesh = 1;
        int replacedCount = GetReplacedCount(builder);
        int count = (int)(height * 12f);
        for (int i = 0; i < count; i++)
        {
            // Distribute the pieces evenly on a sphere, most of them near its surface.
            float y = 1f - 2f * (i + 0.5f) / count;
            var (sin, cos) = MathF.SinCos(i * 2.399963f);
            float ringRadius = MathF.Sqrt(1f - y * y);
            Vector3 direction = new(cos * ringRadius, y, sin * ringRadius);
            float distance =
                (0.6f + 0.4f * MathF.Sqrt(random.NextSingle()))
                * (0.88f + 0.2f * MathF.Sin(direction.x * 5f + seed) * MathF.Cos(direction.z * 4f + direction.y * 3f));
            Vector3 position = crown + Vector3.Scale(direction, size) * distance;
            AddFoliage(
                builder,
                position,
                crown,
                height * 0.175f * (0.75f + random.NextSingle() * 0.5f),
                random,
                i % replacedCount == 0 ? replacedCount : 0
            );
        }
    }

    public static Mesh CreateFir(string name, int seed, float height)
    {
        Mesh fir = MeshBuilder.BuildWithDetailLevels(name, 3, builder => AddFir(builder, seed, height));
        // This mesh has a solid outline instead of branches, so only use it at a great distance.
        fir.coarser!.coarserFrom = 1.6f;
        return fir;
    }

    static void AddFir(MeshBuilder builder, int seed, float height)
    {
        var random = new Random(seed);
        var trunkBase = (new Vector3(0f, -0.6f, 0f), height * 0.024f);
        if (builder.DetailLevel > 1)
        {
            // A higher trunk would be visible outside the branches, which meet at the center.
            builder.AddTube([trunkBase, (Vector3.up * (height * 0.1f), height * 0.02f)], 6, 1.2f);
            builder.SubMesh = 1;
            AddDistantBranches(builder, height);
            return;
        }
        // The trunk ends at the highest branches.
        builder.AddTube([trunkBase, (Vector3.up * (height * 0.98f), 0.02f)], 6, 1.2f);
        builder.SubMesh = 1;
        int replacedCount = GetReplacedCount(builder);
        int rings = (int)(height * 0.9f);
        // Use wider branches if there are fewer.
        float spread = 0.52f * MathF.Pow(replacedCount, 0.6f);
        for (int ring = 0; ring < rings; ring++)
        {
            // Short branches are closer together. All branches point down, because the trunk would be visible between
            // horizontal ones.
            float up = MathF.Pow((ring + 0.5f) / rings, 0.75f);
            float y = height * (0.12f + 0.88f * up);
            float length = GetBranchLength(height, up);
            int count = Math.Max((4 + (int)(3f * (1f - up))) / replacedCount, 3);
            float startAngle = random.NextSingle() * 360f;
            for (int i = 0; i < count; i++)
            {
                float angle = startAngle + i * 360f / count + random.NextSingle() * 15f;
                var pose = Quaternion.Euler(30f + 12f * (1f - up) + random.NextSingle() * 8f, angle, 0f);
                Vector3 forward = pose * Vector3.forward * (length * (0.85f + 0.3f * random.NextSingle()));
                Vector3 side = pose * Vector3.right * (length * spread);
                Vector3 root = Vector3.up * y;
                Vector3 normal = (forward.normalized * 0.45f + Vector3.up).normalized;
                builder.Color = Color.white * (0.6f + 0.4f * up);
                builder.AddQuad(
                    builder.Add(root - side, normal, new(0f, 0f)),
                    builder.Add(root + forward - side, normal, new(0f, 1f)),
                    builder.Add(root + forward + side, normal, new(1f, 1f)),
                    builder.Add(root + side, normal, new(1f, 0f))
                );
            }
        }
    }

    /// <summary>Returns the length of a fir's branches at a fraction of its height.</summary>
    static float GetBranchLength(float height, float up) => height * 0.25f * MathF.Pow(1f - up, 0.8f) + 0.35f;

    /// <summary>
    /// Adds the branches of a distant fir: crossed vertical planes with the outline of an entire tree, one above the other,
    /// without visible gaps.
    /// </summary>
    static void AddDistantBranches(MeshBuilder builder, float height)
    {
        const int Rings = 5;
        int sides = builder.DetailLevel > 2 ? 2 : 3;
        for (int ring = 0; ring < Rings; ring++)
        {
            float up = (float)ring / Rings;
            Vector3 foot = Vector3.up * (height * (0.02f + 0.8f * up));
            Vector3 top = foot + Vector3.up * (height * 0.34f);
            builder.Color = Color.white * (0.42f + 0.35f * up);
            for (int i = 0; i < sides; i++)
            {
                Vector3 side = Quaternion.Euler(0f, (i + ring * 0.4f) * 180f / sides, 0f) * Vector3.right;
                Vector3 half = side * GetBranchLength(height, up);
                Vector3 right = (side * 0.45f + Vector3.up).normalized;
                Vector3 left = (side * -0.45f + Vector3.up).normalized;
                builder.AddQuad(
                    builder.Add(foot - half, left, new(0f, 0f)),
                    builder.Add(top - half * 0.4f, left, new(0f, 1f)),
                    builder.Add(top + half * 0.4f, right, new(1f, 1f)),
                    builder.Add(foot + half, right, new(1f, 0f))
                );
            }
            AddHorizontalBranch(builder, Vector3.Lerp(foot, top, 0.4f), ring * 70f, GetBranchLength(height, up) * 0.9f);
        }
    }

    /// <summary>
    /// Adds a horizontal branch with the width of the tree, because the vertical branches are not visible from above.
    /// </summary>
    static void AddHorizontalBranch(MeshBuilder builder, Vector3 center, float angle, float length)
    {
        var pose = Quaternion.Euler(0f, angle, 0f);
        Vector3 forward = pose * Vector3.forward * length;
        Vector3 side = pose * Vector3.right * length;
        builder.AddQuad(
            builder.Add(center - forward - side, Vector3.up, new(0f, 0f)),
            builder.Add(center + forward - side, Vector3.up, new(0f, 1f)),
            builder.Add(center + forward + side, Vector3.up, new(1f, 1f)),
            builder.Add(center - forward + side, Vector3.up, new(1f, 0f))
        );
    }

    /// <summary>Creates a bush, which only has foliage.</summary>
    public static Mesh CreateBush(string name, int seed) =>
        MeshBuilder.BuildWithDetailLevels(name, 2, builder => AddBush(builder, seed));

    static void AddBush(MeshBuilder builder, int seed)
    {
        var random = new Random(seed);
        int replacedCount = GetReplacedCount(builder);
        const int Count = 30;
        for (int i = 0; i < Count; i++)
        {
            float y = 1f - 1.1f * (i + 0.5f) / Count;
            var (sin, cos) = MathF.SinCos(i * 2.399963f);
            float ringRadius = MathF.Sqrt(1f - y * y);
            Vector3 direction = new(cos * ringRadius, y, sin * ringRadius);
            AddFoliage(
                builder,
                Vector3.Scale(direction, new(0.75f, 0.7f, 0.75f)) + Vector3.up * 0.2f,
                default,
                0.8f,
                random,
                i % replacedCount == 0 ? replacedCount : 0
            );
        }
    }

    /// <summary>
    /// Adds a square piece of foliage that approximately faces outward. Its normals are those of a round crown around
    /// <paramref name="center"/>.
    /// </summary>
    /// <param name="replacedCount">The number of pieces that this piece replaces, or 0 to omit the piece.</param>
    static void AddFoliage(MeshBuilder builder, Vector3 position, Vector3 center, float size, Random random, int replacedCount)
    {
        Vector3 outward = (position - center).normalized;
        Vector3 facing =
            outward + new Vector3(random.NextSingle() - 0.5f, random.NextSingle() - 0.2f, random.NextSingle() - 0.5f) * 1.3f;
        Quaternion pose = Quaternion.LookRotation(facing * -1f) * Quaternion.Euler(0f, 0f, random.NextSingle() * 360f);
        if (replacedCount == 0)
            return;
        size *= MathF.Sqrt(replacedCount);
        Vector3 right = pose * Vector3.right * (size * 0.5f);
        Vector3 up = pose * Vector3.up * (size * 0.5f);
        int AddVertex(Vector3 vertexPosition, float u, float v)
        {
            Vector3 normal = ((vertexPosition - center).normalized + Vector3.up * 0.25f).normalized;
            // Foliage at the bottom and inside the crown receives less light.
            builder.Color = Color.white * (0.55f + 0.45f * Mathf.Clamp01(0.5f + (vertexPosition - center).normalized.y * 0.6f));
            return builder.Add(vertexPosition, normal, new(u, v));
        }
        builder.AddQuad(
            AddVertex(position - right - up, 0f, 0f),
            AddVertex(position - right + up, 0f, 1f),
            AddVertex(position + right + up, 1f, 1f),
            AddVertex(position + right - up, 1f, 0f)
        );
    }
}
