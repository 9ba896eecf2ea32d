using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Collects vertices and triangles. The triangles belong to numbered parts, which become sub-meshes. The vertices of a side are
/// specified clockwise as seen from outside, starting at the lower left.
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
    /// Gets the level of detail: 0 is the full mesh, higher numbers are coarser meshes for greater distances. Tubes and boxes
    /// are simplified automatically.
    /// </summary>
    public int Step { get; init; }

    /// <summary>Creates a mesh and its coarser meshes with the same function.</summary>
    /// <param name="coarser">The number of coarser meshes.</param>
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

    /// <summary>Gets or sets the transform that is applied to all added vertices.</summary>
    public Matrix4x4 Pose { get; set; } = Matrix4x4.identity;

    /// <summary>
    /// Gets or sets the direction toward the wall to which added objects are attached. Sides that face the wall are omitted
    /// because they are hidden. From level 2 on, only the sides that face away from the wall remain.
    /// </summary>
    public Vector3 Wall { get; set; }

    /// <summary>Gets or sets the index of the sub-mesh to which triangles are added.</summary>
    public int Part { get; set; }

    /// <summary>Gets or sets the color of the vertices that are added next.</summary>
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

    /// <summary>Adds a flat side. The width of the texture is <paramref name="tile"/> units.</summary>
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

    /// <summary>Adds a flat triangle: lower left, top, lower right.</summary>
    public void Gable(Vector3 left, Vector3 top, Vector3 right, float tile)
    {
        Vector3 normal = Vector3.Cross(top - left, right - left).normalized;
        Vector3 along = (right - left).normalized;
        var up = Vector3.Cross(along, normal);
        Vector2 Place(Vector3 p) => new(Vector3.Dot(p - left, along) / tile, Vector3.Dot(p - left, up) / tile);
        Triangle(Add(left, normal, Place(left)), Add(top, normal, Place(top)), Add(right, normal, Place(right)));
    }

    /// <summary>Adds a box. Coarser meshes omit its smallest sides.</summary>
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

    /// <summary>
    /// Adds a beam with a square cross-section between two points. The grain of the texture is parallel to the beam.
    /// </summary>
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

    /// <summary>Adds a round tube through several points, each with a radius.</summary>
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
