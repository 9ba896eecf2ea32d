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
    const int MostInLeaf = 4;

    /// <summary>
    /// The distance from which a group of triangles is approximated by a single one, as a multiple of its radius.
    /// </summary>
    const float Far = 2.3f;

    readonly Facet[] facets;
    readonly Node[] nodes;
    int nodeCount = 1;

    public TriangleTree(Mesh mesh)
        : this(mesh.vertices, mesh.triangles) { }

    public TriangleTree(ReadOnlySpan<Engine.Vector3> vertices, ReadOnlySpan<int> triangles)
    {
        ReadOnlySpan<Vector3> places = MemoryMarshal.Cast<Engine.Vector3, Vector3>(vertices);
        var all = new List<Facet>(triangles.Length / 3);
        for (int i = 0; i < triangles.Length; i += 3)
        {
            var facet = new Facet(places[triangles[i]], places[triangles[i + 1]], places[triangles[i + 2]]);
            if (facet.Area.LengthSquared() > 0f)
                all.Add(facet);
        }
        facets = [.. all];
        nodes = new Node[Math.Max(1, 2 * facets.Length)];
        Build(0, 0, facets.Length);
        Opening = FindOpening();
    }

    /// <summary>Gets the length of the longest edge that belongs to only one triangle, or 0 for a closed surface.</summary>
    public float Opening { get; }

    /// <summary>Returns the distance to the surface, but at most <paramref name="most"/>.</summary>
    public float Distance(Engine.Vector3 place, float most = float.PositiveInfinity)
    {
        var p = new Vector3(place.x, place.y, place.z);
        float nearest = most * most;
        if (nodes[0].SquaredDistance(p) < nearest)
            FindNearest(0, p, ref nearest);
        return MathF.Sqrt(nearest);
    }

    /// <summary>
    /// Determines whether the surface encloses a position. An open surface encloses it if it covers more than half of all
    /// directions.
    /// </summary>
    public bool IsInside(Engine.Vector3 place) => MathF.Abs(Turns(0, new(place.x, place.y, place.z))) > 2f * MathF.PI;

    float FindOpening()
    {
        // Merge vertices with almost the same position.
        static Vector3 Round(Vector3 place) => Vector3.Round(place * 1000f) / 1000f;
        var edges = new Dictionary<(Vector3 From, Vector3 To), int>();
        foreach (Facet facet in facets)
        {
            Vector3[] corners = [Round(facet.A), Round(facet.B), Round(facet.C)];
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
        Span<Facet> own = facets.AsSpan(first, count);
        Vector3 min = new(float.PositiveInfinity),
            max = new(float.NegativeInfinity),
            middle = default,
            area = default;
        float size = 0f;
        foreach (ref readonly Facet facet in own)
        {
            min = Vector3.Min(min, Vector3.Min(facet.A, Vector3.Min(facet.B, facet.C)));
            max = Vector3.Max(max, Vector3.Max(facet.A, Vector3.Max(facet.B, facet.C)));
            area += facet.Area;
            size += facet.Area.Length();
            middle += facet.Middle * facet.Area.Length();
        }
        if (count > 0)
            middle /= size;
        float radius = 0f;
        foreach (ref readonly Facet facet in own)
        foreach (Vector3 corner in (ReadOnlySpan<Vector3>)[facet.A, facet.B, facet.C])
            radius = MathF.Max(radius, Vector3.Distance(middle, corner));
        var node = new Node(min, max, middle, area, radius * Far) { First = first, Count = count };
        if (count > MostInLeaf)
        {
            Vector3 extent = max - min;
            int axis =
                extent.X >= extent.Y && extent.X >= extent.Z ? 0
                : extent.Y >= extent.Z ? 1
                : 2;
            own.Sort((a, b) => a.Middle[axis].CompareTo(b.Middle[axis]));
            node.First = nodeCount;
            node.Count = 0;
            nodeCount += 2;
            Build(node.First, first, count / 2);
            Build(node.First + 1, first + count / 2, count - count / 2);
        }
        nodes[index] = node;
    }

    void FindNearest(int index, Vector3 place, ref float nearest)
    {
        ref readonly Node node = ref nodes[index];
        if (node.Count > 0)
        {
            foreach (ref readonly Facet facet in facets.AsSpan(node.First, node.Count))
                nearest = MathF.Min(nearest, facet.SquaredDistance(place));
            return;
        }
        float left = nodes[node.First].SquaredDistance(place);
        float right = nodes[node.First + 1].SquaredDistance(place);
        int near = left <= right ? 0 : 1;
        if (MathF.Min(left, right) < nearest)
            FindNearest(node.First + near, place, ref nearest);
        if (MathF.Max(left, right) < nearest)
            FindNearest(node.First + 1 - near, place, ref nearest);
    }

    /// <summary>
    /// Returns the solid angle that the triangles cover as seen from a position: 4 pi inside a closed surface, 0 outside.
    /// </summary>
    float Turns(int index, Vector3 place)
    {
        ref readonly Node node = ref nodes[index];
        Vector3 way = node.Middle - place;
        float squared = way.LengthSquared();
        if (squared > node.Reach * node.Reach)
            return Vector3.Dot(node.Area, way) / (squared * MathF.Sqrt(squared));
        if (node.Count == 0 && facets.Length > MostInLeaf)
            return Turns(node.First, place) + Turns(node.First + 1, place);
        float turns = 0f;
        foreach (ref readonly Facet facet in facets.AsSpan(node.First, node.Count))
            turns += facet.SolidAngle(place);
        return turns;
    }

    struct Node(Vector3 min, Vector3 max, Vector3 middle, Vector3 area, float reach)
    {
        /// <summary>
        /// The first triangle and the number of triangles of a leaf. For other nodes, the index of the first of the two
        /// children, and 0.
        /// </summary>
        public int First,
            Count;

        /// <summary>The center of the surface, and the sum of the triangle normals, weighted by area.</summary>
        public readonly Vector3 Middle = middle,
            Area = area;

        public readonly float Reach = reach;

        readonly Vector3 min = min,
            max = max;

        public readonly float SquaredDistance(Vector3 place) => Vector3.DistanceSquared(place, Vector3.Clamp(place, min, max));
    }
}
