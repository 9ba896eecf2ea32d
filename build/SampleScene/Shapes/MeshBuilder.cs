using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Collects vertices and triangles, the latter in numbered parts that become sub-meshes. Corners are given clockwise as
/// seen from outside, beginning at the lower left.
/// </summary>
sealed class MeshBuilder
{
    readonly List<Vector3> positions = [];
    readonly List<Vector3> normals = [];
    readonly List<Vector2> coordinates = [];
    readonly List<Color> colors = [];
    readonly List<List<int>> parts = [];

    public bool IsEmpty => positions.Count == 0;

    /// <summary>
    /// 0 for the thing itself, 1 and more for what is drawn in its place from afar. Tubes and boxes are simpler then by themselves.
    /// </summary>
    public int Step { get; init; }

    /// <summary>Makes a mesh and coarser forms of it, by the same steps.</summary>
    /// <param name="coarser">How many.</param>
    public static Mesh InSteps(string name, int coarser, Action<MeshBuilder> shape)
    {
        Mesh? made = null;
        for (int step = coarser; step >= 0; step--)
        {
            var builder = new MeshBuilder { Step = step };
            shape(builder);
            Mesh mesh = builder.Build(step == 0 ? name : $"{name}Far{step}");
            mesh.coarser = made;
            made = mesh;
        }
        return made!;
    }

    /// <summary>Everything added is moved by this.</summary>
    public Matrix4x4 Pose { get; set; } = Matrix4x4.identity;

    /// <summary>
    /// Where the wall is to which everything added is fixed: nobody sees the sides that face it. In the end only the sides that face away
    /// from it are left.
    /// </summary>
    public Vector3 Wall { get; set; }

    /// <summary>The sub-mesh that triangles go to.</summary>
    public int Part { get; set; }

    /// <summary>The colour of the vertices to come.</summary>
    public Color Color { get; set; } = Color.white;

    public int Add(Vector3 position, Vector3 normal, Vector2 uv)
    {
        positions.Add(Pose.MultiplyPoint3x4(position));
        normals.Add(Pose.MultiplyVector(normal).normalized);
        coordinates.Add(uv);
        colors.Add(Color);
        return positions.Count - 1;
    }

    public void Triangle(int a, int b, int c)
    {
        while (parts.Count <= Part)
            parts.Add([]);
        parts[Part].AddRange([a, b, c]);
    }

    public void Quad(int lowerLeft, int upperLeft, int upperRight, int lowerRight)
    {
        Triangle(lowerLeft, upperLeft, upperRight);
        Triangle(lowerLeft, upperRight, lowerRight);
    }

    /// <summary>A flat side whose texture is as wide as <paramref name="tile"/> units.</summary>
    public void Side(Vector3 lowerLeft, Vector3 upperLeft, Vector3 upperRight, Vector3 lowerRight, float tile)
    {
        Vector3 normal = Vector3.Cross(upperLeft - lowerLeft, upperRight - lowerLeft).normalized;
        if (IsHidden(normal))
            return;
        Vector3 right = (lowerRight - lowerLeft).normalized;
        var up = Vector3.Cross(right, normal);
        Vector2 Place(Vector3 p) => new(Vector3.Dot(p - lowerLeft, right) / tile, Vector3.Dot(p - lowerLeft, up) / tile);
        Quad(
            Add(lowerLeft, normal, Place(lowerLeft)),
            Add(upperLeft, normal, Place(upperLeft)),
            Add(upperRight, normal, Place(upperRight)),
            Add(lowerRight, normal, Place(lowerRight))
        );
    }

    bool IsHidden(Vector3 normal) =>
        !Wall.Equals(default) && Vector3.Dot(Pose.MultiplyVector(normal), Wall) > (Step > 1 ? -0.9f : 0.9f);

    /// <summary>A flat triangle: lower left, top, lower right.</summary>
    public void Gable(Vector3 left, Vector3 top, Vector3 right, float tile)
    {
        Vector3 normal = Vector3.Cross(top - left, right - left).normalized;
        Vector3 along = (right - left).normalized;
        var up = Vector3.Cross(along, normal);
        Vector2 Place(Vector3 p) => new(Vector3.Dot(p - left, along) / tile, Vector3.Dot(p - left, up) / tile);
        Triangle(Add(left, normal, Place(left)), Add(top, normal, Place(top)), Add(right, normal, Place(right)));
    }

    /// <summary>From afar its smallest sides are left out.</summary>
    public void Box(Vector3 min, Vector3 max, float tile)
    {
        Vector3 At(int x, int y, int z) => new(x == 0 ? min.x : max.x, y == 0 ? min.y : max.y, z == 0 ? min.z : max.z);
        Vector3 size = max - min;
        Vector3 areas = new(size.y * size.z, size.x * size.z, size.x * size.y);
        float least = Step == 0 ? 0f : 0.1f * MathF.Max(areas.x, MathF.Max(areas.y, areas.z));
        if (areas.z >= least)
        {
            Side(At(0, 0, 0), At(0, 1, 0), At(1, 1, 0), At(1, 0, 0), tile);
            Side(At(1, 0, 1), At(1, 1, 1), At(0, 1, 1), At(0, 0, 1), tile);
        }
        if (areas.x >= least)
        {
            Side(At(0, 0, 1), At(0, 1, 1), At(0, 1, 0), At(0, 0, 0), tile);
            Side(At(1, 0, 0), At(1, 1, 0), At(1, 1, 1), At(1, 0, 1), tile);
        }
        if (areas.y >= least)
        {
            Side(At(0, 1, 0), At(0, 1, 1), At(1, 1, 1), At(1, 1, 0), tile);
            Side(At(0, 0, 1), At(0, 0, 0), At(1, 0, 0), At(1, 0, 1), tile);
        }
    }

    /// <summary>A beam of square section between two points, with the grain along it.</summary>
    public void Beam(Vector3 from, Vector3 to, float width, float tile = 1f)
    {
        Matrix4x4 before = Pose;
        Vector3 along = to - from;
        Vector3 side = MathF.Abs(along.normalized.y) > 0.99f ? Vector3.forward : Vector3.up;
        Quaternion turn = Quaternion.LookRotation(along, side) * Quaternion.Euler(90f, 0f, 0f);
        Pose = before * Matrix4x4.TRS(from, turn, Vector3.one);
        float half = width / 2f;
        Box(new(-half, 0f, -half), new(half, along.magnitude, half), tile);
        Pose = before;
    }

    /// <summary>A round tube that follows a line of points, each with its radius.</summary>
    public void Tube(ReadOnlySpan<(Vector3 place, float radius)> rings, int sides, float tile)
    {
        sides = Math.Max(3, sides * 2 / (Step + 2));
        int before = 0;
        float length = 0f;
        Vector3 way = (rings[^1].place - rings[0].place).normalized;
        Vector3 helper = MathF.Abs(way.z) > 0.8f ? Vector3.left : Vector3.forward;
        for (int i = 0; i < rings.Length; i++)
        {
            Vector3 along = (rings[Math.Min(i + 1, rings.Length - 1)].place - rings[Math.Max(i - 1, 0)].place).normalized;
            Vector3 right = Vector3.Cross(along, helper).normalized;
            var ahead = Vector3.Cross(right, along);
            if (i > 0)
                length += Vector3.Distance(rings[i].place, rings[i - 1].place);
            int first = positions.Count;
            for (int side = 0; side <= sides; side++)
            {
                var (sin, cos) = MathF.SinCos(side * MathF.Tau / sides);
                Vector3 normal = right * cos + ahead * sin;
                Vector2 uv = new(MathF.Round(MathF.Tau * rings[0].radius / tile + 0.5f) * side / sides, length / tile);
                Add(rings[i].place + normal * rings[i].radius, normal, uv);
            }
            for (int side = 0; side < sides && i > 0; side++)
                Quad(before + side, first + side, first + side + 1, before + side + 1);
            before = first;
        }
    }

    public Mesh Build(string name)
    {
        var mesh = new Mesh
        {
            name = name,
            indexFormat = positions.Count > 65535 ? IndexFormat.UInt32 : IndexFormat.UInt16,
            vertices = [.. positions],
            normals = [.. normals],
            uv = [.. coordinates],
            colors = [.. colors],
            subMeshCount = parts.Count,
        };
        for (int i = 0; i < parts.Count; i++)
            mesh.SetTriangles([.. parts[i]], i);
        mesh.RecalculateBounds();
        mesh.RecalculateTangents();
        return mesh;
    }
}
