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
    readonly List<List<int>> subMeshes = [];

    public bool IsEmpty => positions.Count == 0;

    /// <summary>
    /// Gets the level of detail: 0 is the full mesh, higher numbers are coarser meshes for greater distances. Tubes and boxes
    /// are simplified automatically.
    /// </summary>
    public int DetailLevel { get; init; }

    /// <summary>Creates a mesh and its coarser meshes with the same function.</summary>
    /// <param name="coarserCount">The number of coarser meshes.</param>
    public static Mesh BuildWithDetailLevels(string name, int coarserCount, Action<MeshBuilder> addShape)
    {
        Mesh? coarserMesh = null;
        for (int level = coarserCount; level >= 0; level--)
        {
            var builder = new MeshBuilder { DetailLevel = level };
            addShape(builder);
            Mesh mesh = builder.Build(level == 0 ? name : $"{name}Far{level}");
            mesh.coarser = coarserMesh;
            coarserMesh = mesh;
        }
        return coarserMesh!;
    }

    /// <summary>Gets or sets the transform that is applied to all added vertices.</summary>
    public Matrix4x4 Transform { get; set; } = Matrix4x4.identity;

    /// <summary>
    /// Gets or sets the direction toward the wall to which added objects are attached. Sides that face the wall are omitted
    /// because they are hidden. If <see cref="DetailLevel"/> is 2 or higher, only the sides that face away from the wall remain.
    /// </summary>
    public Vector3 WallDirection { get; set; }

    /// <summary>Gets or sets the index of the sub-mesh to which triangles are added.</summary>
    public int SubMesh { get; set; }

    /// <summary>Gets or sets the color of the vertices that are added next.</summary>
    public Color Color { get; set; } = Color.white;

    public int Add(Vector3 position, Vector3 normal, Vector2 uv)
    {
        positions.Add(Transform.MultiplyPoint3x4(position));
        normals.Add(Transform.MultiplyVector(normal).normalized);
        coordinates.Add(uv);
        colors.Add(Color);
        return positions.Count - 1;
    }

    public void AddTriangle(int a, int b, int c)
    {
        while (subMeshes.Count <= SubMesh)
            subMeshes.Add([]);
        subMeshes[SubMesh].AddRange([a, b, c]);
    }

    public void AddQuad(int lowerLeft, int upperLeft, int upperRight, int lowerRight)
    {
        AddTriangle(lowerLeft, upperLeft, upperRight);
        AddTriangle(lowerLeft, upperRight, lowerRight);
    }

    /// <summary>Adds a flat side. The width of the texture is <paramref name="textureSize"/> units.</summary>
    public void AddSide(Vector3 lowerLeft, Vector3 upperLeft, Vector3 upperRight, Vector3 lowerRight, float textureSize)
    {
        Vector3 normal = Vector3.Cross(upperLeft - lowerLeft, upperRight - lowerLeft).normalized;
        if (IsHidden(normal))
            return;
        Vector3 right = (lowerRight - lowerLeft).normalized;
        var up = Vector3.Cross(right, normal);
        Vector2 GetCoordinates(Vector3 p) =>
            new(Vector3.Dot(p - lowerLeft, right) / textureSize, Vector3.Dot(p - lowerLeft, up) / textureSize);
        AddQuad(
            Add(lowerLeft, normal, GetCoordinates(lowerLeft)),
            Add(upperLeft, normal, GetCoordinates(upperLeft)),
            Add(upperRight, normal, GetCoordinates(upperRight)),
            Add(lowerRight, normal, GetCoordinates(lowerRight))
        );
    }

    bool IsHidden(Vector3 normal) =>
        !WallDirection.Equals(default)
        && Vector3.Dot(Transform.MultiplyVector(normal), WallDirection) > (DetailLevel > 1 ? -0.9f : 0.9f);

    /// <summary>Adds a flat triangle: lower left, top, lower right.</summary>
    public void AddGable(Vector3 left, Vector3 top, Vector3 right, float textureSize)
    {
        Vector3 normal = Vector3.Cross(top - left, right - left).normalized;
        Vector3 axis = (right - left).normalized;
        var up = Vector3.Cross(axis, normal);
        Vector2 GetCoordinates(Vector3 p) =>
            new(Vector3.Dot(p - left, axis) / textureSize, Vector3.Dot(p - left, up) / textureSize);
        AddTriangle(
            Add(left, normal, GetCoordinates(left)),
            Add(top, normal, GetCoordinates(top)),
            Add(right, normal, GetCoordinates(right))
        );
    }

    /// <summary>Adds a box. Coarser meshes omit its smallest sides.</summary>
    public void AddBox(Vector3 min, Vector3 max, float textureSize)
    {
        Vector3 GetCorner(int x, int y, int z) => new(x == 0 ? min.x : max.x, y == 0 ? min.y : max.y, z == 0 ? min.z : max.z);
        Vector3 size = max - min;
        Vector3 areas = new(size.y * size.z, size.x * size.z, size.x * size.y);
        float minArea = DetailLevel == 0 ? 0f : 0.1f * MathF.Max(areas.x, MathF.Max(areas.y, areas.z));
        if (areas.z >= minArea)
        {
            AddSide(GetCorner(0, 0, 0), GetCorner(0, 1, 0), GetCorner(1, 1, 0), GetCorner(1, 0, 0), textureSize);
            AddSide(GetCorner(1, 0, 1), GetCorner(1, 1, 1), GetCorner(0, 1, 1), GetCorner(0, 0, 1), textureSize);
        }
        if (areas.x >= minArea)
        {
            AddSide(GetCorner(0, 0, 1), GetCorner(0, 1, 1), GetCorner(0, 1, 0), GetCorner(0, 0, 0), textureSize);
            AddSide(GetCorner(1, 0, 0), GetCorner(1, 1, 0), GetCorner(1, 1, 1), GetCorner(1, 0, 1), textureSize);
        }
        if (areas.y >= minArea)
        {
            AddSide(GetCorner(0, 1, 0), GetCorner(0, 1, 1), GetCorner(1, 1, 1), GetCorner(1, 1, 0), textureSize);
            AddSide(GetCorner(0, 0, 1), GetCorner(0, 0, 0), GetCorner(1, 0, 0), GetCorner(1, 0, 1), textureSize);
        }
    }

    /// <summary>
    /// Adds a beam with a square cross-section between two points. The grain of the texture is parallel to the beam.
    /// </summary>
    public void AddBeam(Vector3 start, Vector3 end, float width, float textureSize = 1f)
    {
        Matrix4x4 previousTransform = Transform;
        Vector3 axis = end - start;
        Vector3 helper = MathF.Abs(axis.normalized.y) > 0.99f ? Vector3.forward : Vector3.up;
        Quaternion rotation = Quaternion.LookRotation(axis, helper) * Quaternion.Euler(90f, 0f, 0f);
        Transform = previousTransform * Matrix4x4.TRS(start, rotation, Vector3.one);
        float half = width / 2f;
        AddBox(new(-half, 0f, -half), new(half, axis.magnitude, half), textureSize);
        Transform = previousTransform;
    }

    /// <summary>Adds a round tube through several points, each with a radius.</summary>
    public void AddTube(ReadOnlySpan<(Vector3 position, float radius)> rings, int sides, float textureSize)
    {
        sides = Math.Max(3, sides * 2 / (DetailLevel + 2));
        int previousRing = 0;
        float length = 0f;
        Vector3 direction = (rings[^1].position - rings[0].position).normalized;
        Vector3 helper = MathF.Abs(direction.z) > 0.8f ? Vector3.left : Vector3.forward;
        for (int i = 0; i < rings.Length; i++)
        {
            Vector3 axis = (rings[Math.Min(i + 1, rings.Length - 1)].position - rings[Math.Max(i - 1, 0)].position).normalized;
            Vector3 right = Vector3.Cross(axis, helper).normalized;
            var forward = Vector3.Cross(right, axis);
            if (i > 0)
                length += Vector3.Distance(rings[i].position, rings[i - 1].position);
            int first = positions.Count;
            for (int side = 0; side <= sides; side++)
            {
                var (sin, cos) = MathF.SinCos(side * MathF.Tau / sides);
                Vector3 normal = right * cos + forward * sin;
                Vector2 uv = new(
                    MathF.Round(MathF.Tau * rings[0].radius / textureSize + 0.5f) * side / sides,
                    length / textureSize
                );
                Add(rings[i].position + normal * rings[i].radius, normal, uv);
            }
            for (int side = 0; side < sides && i > 0; side++)
                AddQuad(previousRing + side, first + side, first + side + 1, previousRing + side + 1);
            previousRing = first;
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
            subMeshCount = subMeshes.Count,
        };
        for (int i = 0; i < subMeshes.Count; i++)
            mesh.SetTriangles([.. subMeshes[i]], i);
        mesh.RecalculateBounds();
        mesh.RecalculateTangents();
        return mesh;
    }
}
