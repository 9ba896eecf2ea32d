using System.Runtime.InteropServices;
using Engine;
using Vector3 = System.Numerics.Vector3;

namespace Baking.Bricks;

/// <summary>
/// A bounding volume hierarchy of the triangles of a mesh. It returns the distance from a position to the surface, and whether
/// the position is inside. The mesh may be open and consist of intersecting parts. Thread-safe.
/// </summary>
public sealed class TriangleTree
{
    const int MaxLeafTriangles = 4;

    /// <summary>
    /// The distance from which the solid angle of a node is approximated by a single triangle, as a multiple of the node's
    /// radius.
    /// </summary>
    const float FarFactor = 2.3f;

    readonly MeshTriangle[] meshTriangles;
    readonly Node[] nodes;
    int nodeCount = 1;

    public TriangleTree(Mesh mesh)
        : this(mesh.vertices, mesh.triangles) { }

    public TriangleTree(ReadOnlySpan<Engine.Vector3> vertices, ReadOnlySpan<int> triangles)
    {
        ReadOnlySpan<Vector3> positions = MemoryMarshal.Cast<Engine.Vector3, Vector3>(vertices);
        var nonDegenerate = new List<MeshTriangle>(triangles.Length / 3);
        for (int i = 0; i < triangles.Length; i += 3)
        {
            var triangle = new MeshTriangle(positions[triangles[i]], positions[triangles[i + 1]], positions[triangles[i + 2]]);
            if (triangle.AreaNormal.LengthSquared() > 0f)
                nonDegenerate.Add(triangle);
        }
        meshTriangles = [.. nonDegenerate];
        nodes = new Node[Math.Max(1, 2 * meshTriangles.Length)];
        Build(0, 0, meshTriangles.Length);
        MaxGapLength = FindMaxGapLength();
    }

    /// <summary>Gets the length of the longest edge that belongs to only one triangle, or 0 for a closed surface.</summary>
    public float MaxGapLength { get; }

    /// <summary>Returns the distance to the surface, but at most <paramref name="maxDistance"/>.</summary>
    public float Distance(Engine.Vector3 position, float maxDistance = float.PositiveInfinity)
    {
        var point = new Vector3(position.x, position.y, position.z);
        float nearest = maxDistance * maxDistance;
        if (nodes[0].GetSquaredDistance(point) < nearest)
            FindNearest(0, point, ref nearest);
        return MathF.Sqrt(nearest);
    }

    /// <summary>
    /// Determines whether the surface encloses a position. An open surface encloses it if it covers more than half of all
    /// directions.
    /// </summary>
    public bool IsInside(Engine.Vector3 position) =>
        MathF.Abs(GetSolidAngle(0, new(position.x, position.y, position.z))) > 2f * MathF.PI;

    float FindMaxGapLength()
    {
        // Merge vertices with almost the same position.
        static Vector3 Round(Vector3 position) => Vector3.Round(position * 1000f) / 1000f;
        var edges = new Dictionary<(Vector3 From, Vector3 To), int>();
        foreach (MeshTriangle triangle in meshTriangles)
        {
            Vector3[] corners = [Round(triangle.A), Round(triangle.B), Round(triangle.C)];
            for (int i = 0; i < 3; i++)
            {
                CollectionsMarshal.GetValueRefOrAddDefault(edges, (corners[i], corners[(i + 1) % 3]), out _)++;
                CollectionsMarshal.GetValueRefOrAddDefault(edges, (corners[(i + 1) % 3], corners[i]), out _)--;
            }
        }
        return edges
            .Where(edge => edge.Value != 0)
            .Select(edge => Vector3.Distance(edge.Key.From, edge.Key.To))
            .DefaultIfEmpty()
            .Max();
    }

    void Build(int index, int first, int count)
    {
        Span<MeshTriangle> nodeTriangles = meshTriangles.AsSpan(first, count);
        Vector3 min = new(float.PositiveInfinity),
            max = new(float.NegativeInfinity),
            center = default,
            areaNormal = default;
        float totalArea = 0f;
        foreach (ref readonly MeshTriangle triangle in nodeTriangles)
        {
            min = Vector3.Min(min, Vector3.Min(triangle.A, Vector3.Min(triangle.B, triangle.C)));
            max = Vector3.Max(max, Vector3.Max(triangle.A, Vector3.Max(triangle.B, triangle.C)));
            areaNormal += triangle.AreaNormal;
            totalArea += triangle.AreaNormal.Length();
            center += triangle.Center * triangle.AreaNormal.Length();
        }
        if (count > 0)
            center /= totalArea;
        float radius = 0f;
        foreach (ref readonly MeshTriangle triangle in nodeTriangles)
        foreach (Vector3 corner in (ReadOnlySpan<Vector3>)[triangle.A, triangle.B, triangle.C])
            radius = MathF.Max(radius, Vector3.Distance(center, corner));
        var node = new Node(min, max, center, areaNormal, radius * FarFactor) { First = first, Count = count };
        if (count > MaxLeafTriangles)
        {
            Vector3 extent = max - min;
            int axis =
                extent.X >= extent.Y && extent.X >= extent.Z ? 0
                : extent.Y >= extent.Z ? 1
                : 2;
            nodeTriangles.Sort((a, b) => a.Center[axis].CompareTo(b.Center[axis]));
            node.First = nodeCount;
            node.Count = 0;
            nodeCount += 2;
            Build(node.First, first, count / 2);
            Build(node.First + 1, first + count / 2, count - count / 2);
        }
        nodes[index] = node;
    }

    void FindNearest(int index, Vector3 position, ref float nearest)
    {
        ref readonly Node node = ref nodes[index];
        if (node.Count > 0)
        {
            foreach (ref readonly MeshTriangle triangle in meshTriangles.AsSpan(node.First, node.Count))
                nearest = MathF.Min(nearest, triangle.GetSquaredDistance(position));
            return;
        }
        float left = nodes[node.First].GetSquaredDistance(position);
        float right = nodes[node.First + 1].GetSquaredDistance(position);
        int nearChild = left <= right ? 0 : 1;
        if (MathF.Min(left, right) < nearest)
            FindNearest(node.First + nearChild, position, ref nearest);
        if (MathF.Max(left, right) < nearest)
            FindNearest(node.First + 1 - nearChild, position, ref nearest);
    }

    /// <summary>
    /// Returns the solid angle that the triangles of a node cover as seen from a position. For the root node of a closed
    /// surface, it is 4 pi inside and 0 outside.
    /// </summary>
    float GetSolidAngle(int index, Vector3 position)
    {
        ref readonly Node node = ref nodes[index];
        Vector3 offset = node.Center - position;
        float squared = offset.LengthSquared();
        if (squared > node.FarDistance * node.FarDistance)
            return Vector3.Dot(node.AreaNormal, offset) / (squared * MathF.Sqrt(squared));
        if (node.Count == 0 && meshTriangles.Length > MaxLeafTriangles)
            return GetSolidAngle(node.First, position) + GetSolidAngle(node.First + 1, position);
        float solidAngle = 0f;
        foreach (ref readonly MeshTriangle triangle in meshTriangles.AsSpan(node.First, node.Count))
            solidAngle += triangle.GetSolidAngle(position);
        return solidAngle;
    }

    struct Node(Vector3 min, Vector3 max, Vector3 center, Vector3 areaNormal, float farDistance)
    {
        /// <summary>
        /// The index of the first triangle if the node is a leaf, otherwise the index of the first of its two child nodes.
        /// </summary>
        public int First;

        /// <summary>The number of triangles if the node is a leaf, otherwise 0.</summary>
        public int Count;

        /// <summary>The average position of the surface.</summary>
        public readonly Vector3 Center = center;

        /// <summary>The sum of the triangle normals, weighted by area.</summary>
        public readonly Vector3 AreaNormal = areaNormal;

        /// <summary>The distance from which the solid angle of the node is approximated by a single triangle.</summary>
        public readonly float FarDistance = farDistance;

        readonly Vector3 min = min,
            max = max;

        public readonly float GetSquaredDistance(Vector3 position) =>
            Vector3.DistanceSquared(position, Vector3.Clamp(position, min, max));
    }
}
