/*
 * Answers ray queries against the triangles of a mesh. Get builds a tree on the first request for
 * a mesh and then returns the cached one until Remove drops it, so a changed mesh needs Remove
 * before the next Get. The constructor reads the triangles, wraps each in a box, and lets Build
 * recursively reorder the boxes and append nodes; the triangles are then stored in that final
 * order. Raycast walks the nodes with BoxRay and shortens the search distance at each hit. Nodes
 * and triangles do not change after construction.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Num = System.Numerics.Vector3;

namespace Engine.Picking;

/// <summary>A bounding volume hierarchy of the triangles in a mesh. All colliders of a mesh share one tree.</summary>
sealed class TriangleTree
{
    const int MaxLeafTriangles = 4;
    const int SliceCount = 8;

    /// <summary>The level from which on nodes are split at the median triangle, which limits the depth of the tree.</summary>
    const int MaxSplitLevel = 32;

    /// <summary>
    /// The keys are weak, so an entry does not keep its mesh alive. The tree holds copies of the
    /// triangles and no reference to the mesh.
    /// </summary>
    static readonly ConditionalWeakTable<Mesh, TriangleTree> cache = [];

    /// <summary>
    /// In leaf order, not mesh order, so that each leaf covers one contiguous range.
    /// </summary>
    readonly Triangle[] triangles;
    /// <summary>
    /// The root is at index 0, because Build adds a node before its children.
    /// </summary>
    readonly List<TreeNode> nodes = [];

    TriangleTree(Mesh mesh)
    {
        if (!mesh.isReadable)
            Debug.LogError("Rays cannot hit this mesh: its vertices are only in GPU memory.", mesh);
        // An unreadable mesh gets an empty tree, which no ray hits.
        Triangle[] source = mesh.isReadable ? Read(mesh) : [];
        var boxes = new TriangleBounds[source.Length];
        for (int i = 0; i < boxes.Length; i++)
            boxes[i] = TriangleBounds.FromTriangle(source[i], i);
        // Build reorders the boxes in place, so the triangles can only be arranged afterwards,
        // through the index that each box carries.
        Build(boxes, 0, 0);
        triangles = Array.ConvertAll(boxes, box => source[box.Triangle]);
    }

    public static TriangleTree Get(Mesh mesh) => cache.GetValue(mesh, static mesh => new(mesh));

    /// <summary>Removes the tree of a mesh that may have changed.</summary>
    public static void Remove(Mesh? mesh)
    {
        if (mesh is not null)
            cache.Remove(mesh);
    }

    /// <summary>
    /// Returns whether a ray hits a triangle, and the distance to the nearest hit. Distances are multiples of the length of
    /// <paramref name="direction"/>.
    /// </summary>
    public bool Raycast(Vector3 origin, Vector3 direction, float maxDistance, out float distance)
    {
        distance = maxDistance;
        if (triangles.Length == 0)
            return false;
        var ray = new BoxRay(origin, direction);
        var (rayOrigin, rayDirection) = (TreeNode.Convert(origin), TreeNode.Convert(direction));
        var allNodes = CollectionsMarshal.AsSpan(nodes);
        // The stack stays uninitialized to save clearing it. Only entries below count are read,
        // and these have been written.
        Unsafe.SkipInit(out NodeStack stack);
        int count = 0;
        bool hit = false;
        // Descend tests only the children of a node, so the root needs its own test.
        int index = float.IsInfinity(ray.GetEntryDistance(allNodes[0], maxDistance)) ? TreeNode.None : 0;
        while (index != TreeNode.None)
        {
            ref readonly TreeNode node = ref allNodes[index];
            // Child indices are positive and leaf counts are negated, so the sign tells them
            // apart. The root of an empty mesh would have 0 here, but the early return excludes
            // it.
            if (node.Right >= 0)
                index = ray.Descend(allNodes, node, distance, ref stack, ref count);
            else
            {
                // The operator does not short-circuit: every triangle of the leaf must be tested,
                // as a later one can be nearer.
                foreach (ref readonly Triangle triangle in triangles.AsSpan(node.Left, -node.Right))
                    hit |= triangle.Raycast(rayOrigin, rayDirection, ref distance);
                index = TreeNode.None;
            }
            // The distance may have shrunk since a node was pushed, so Next discards nodes that
            // begin behind the nearest hit.
            if (index == TreeNode.None)
                index = BoxRay.Next(ref stack, ref count, distance);
        }
        return hit;
    }

    static Triangle[] Read(Mesh mesh)
    {
        Vector3[] vertices = mesh.vertices;
        var result = new List<Triangle>();
        for (int subMesh = 0; subMesh < mesh.subMeshCount; subMesh++)
        {
            if (mesh.GetTopology(subMesh) != MeshTopology.Triangles)
                continue;
            int[] indices = mesh.GetTriangles(subMesh);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                Num vertex = TreeNode.Convert(vertices[indices[i]]);
                Num firstEdge = TreeNode.Convert(vertices[indices[i + 1]]) - vertex;
                Num secondEdge = TreeNode.Convert(vertices[indices[i + 2]]) - vertex;
                result.Add(new(vertex, firstEdge, secondEdge));
            }
        }
        return [.. result];
    }

    /// <summary>
    /// Creates the node for a range of triangles and its children. In a leaf, <see cref="TreeNode.Left"/> is the index of the
    /// first triangle, and <see cref="TreeNode.Right"/> is the negated number of triangles.
    /// </summary>
    int Build(Span<TriangleBounds> boxes, int start, int level)
    {
        // The bounds of the centers, not of the boxes, determine the split axis and the slices,
        // since boxes are assigned by their centers.
        TriangleBounds bounds = TriangleBounds.Empty,
            centers = TriangleBounds.Empty;
        foreach (ref readonly TriangleBounds box in boxes)
        {
            bounds.Encapsulate(box);
            centers.Encapsulate(box.Center);
        }
        // The slot is reserved before the recursion and overwritten at the end, because the list
        // holds a copy of the struct and the child indices are not known yet.
        int index = nodes.Count;
        var node = new TreeNode() { Min = bounds.Min, Max = bounds.Max };
        nodes.Add(node);
        // For example, three triangles from index 12 are stored as Left = 12 and Right = -3.
        if (boxes.Length <= MaxLeafTriangles)
            (node.Left, node.Right) = (start, -boxes.Length);
        else
        {
            int splitIndex = Partition(boxes, centers, level);
            node.Left = Build(boxes[..splitIndex], start, level + 1);
            node.Right = Build(boxes[splitIndex..], start + splitIndex, level + 1);
        }
        nodes[index] = node;
        return index;
    }

    /// <summary>
    /// Partitions the boxes at the best of several split planes and returns the start index of the second part.
    /// </summary>
    static int Partition(Span<TriangleBounds> boxes, in TriangleBounds centers, int level)
    {
        Num size = centers.Max - centers.Min;
        int axis =
            size.X >= size.Y && size.X >= size.Z ? 0
            : size.Y >= size.Z ? 1
            : 2;
        float min = centers.Min[axis];
        // Infinite if all centers coincide, in which case the median split below is used.
        float slicesPerUnit = SliceCount / size[axis];
        int splitIndex = 0;
        if (level < MaxSplitLevel && float.IsFinite(slicesPerUnit))
        {
            int splitSlice = FindBestSplit(boxes, axis, min, slicesPerUnit);
            // Boxes before splitIndex belong to the first part. The targets of the tuple
            // assignment are evaluated first, so both writes use the old splitIndex.
            for (int i = 0; i < boxes.Length; i++)
                if (GetSlice(boxes[i].Center[axis], min, slicesPerUnit) < splitSlice)
                    (boxes[splitIndex], boxes[i], splitIndex) = (boxes[i], boxes[splitIndex], splitIndex + 1);
        }
        // An empty part would pass the same range on to the recursion again.
        if (splitIndex > 0 && splitIndex < boxes.Length)
            return splitIndex;
        // Halving at least five boxes leaves neither part empty. From level 32 on, it reaches
        // leaves within 29 more levels for any array length, so the 64 entries of NodeStack
        // suffice.
        boxes.Sort((a, b) => a.Center[axis].CompareTo(b.Center[axis]));
        return boxes.Length / 2;
    }

    /// <summary>
    /// Rates each boundary between slices by the triangle count times the surface area on both
    /// sides, an estimate of the cost of a ray query. One sweep sums up the slices before each
    /// boundary, a second one those after it. Slices below the returned index form the first part.
    /// </summary>
    static int FindBestSplit(Span<TriangleBounds> boxes, int axis, float min, float slicesPerUnit)
    {
        Span<TriangleBounds> slices = stackalloc TriangleBounds[SliceCount];
        Span<int> counts = stackalloc int[SliceCount];
        Span<float> costsBefore = stackalloc float[SliceCount];
        slices.Fill(TriangleBounds.Empty);
        foreach (ref readonly TriangleBounds box in boxes)
        {
            int slice = GetSlice(box.Center[axis], min, slicesPerUnit);
            slices[slice].Encapsulate(box);
            counts[slice]++;
        }
        TriangleBounds combined = TriangleBounds.Empty;
        int count = 0;
        for (int i = 1; i < SliceCount; i++)
        {
            combined.Encapsulate(slices[i - 1]);
            costsBefore[i] = (count += counts[i - 1]) * combined.SurfaceArea;
        }
        (combined, count) = (TriangleBounds.Empty, 0);
        int best = 1;
        float minCost = float.PositiveInfinity;
        for (int i = SliceCount - 1; i > 0; i--)
        {
            combined.Encapsulate(slices[i]);
            float cost = costsBefore[i] + (count += counts[i]) * combined.SurfaceArea;
            if (cost < minCost)
                (best, minCost) = (i, cost);
        }
        return best;
    }

    /// <summary>
    /// With centers from 0 to 4, there are 2 slices per unit: 1.3 falls into slice 2, and 4 would
    /// give 8, which is clamped to 7.
    /// </summary>
    static int GetSlice(float center, float min, float slicesPerUnit) =>
        Math.Clamp((int)((center - min) * slicesPerUnit), 0, SliceCount - 1);

    /// <summary>A vertex of a triangle and the edges to the other two vertices.</summary>
    readonly record struct Triangle(Num Vertex, Num FirstEdge, Num SecondEdge)
    {
        /// <summary>
        /// Intersects the triangle with a ray. If there is a hit within the distance, the distance is reduced to it.
        /// </summary>
        public bool Raycast(Num origin, Num direction, ref float distance)
        {
            // This is the Möller–Trumbore algorithm: u and v are the hit point's weights along the
            // two edges, and t is the distance.
            var directionCrossEdge = Num.Cross(direction, SecondEdge);
            float determinant = Num.Dot(FirstEdge, directionCrossEdge);
            // The ray is parallel to the plane, or the triangle has no area. Either sign is
            // accepted otherwise, so both sides can be hit.
            if (determinant == 0f)
                return false;
            float scale = 1f / determinant;
            Num offset = origin - Vertex;
            float u = Num.Dot(offset, directionCrossEdge) * scale;
            if (u is not (>= 0f and <= 1f))
                return false;
            var offsetCrossEdge = Num.Cross(offset, FirstEdge);
            float v = Num.Dot(direction, offsetCrossEdge) * scale;
            if (v < 0f || u + v > 1f)
                return false;
            float t = Num.Dot(SecondEdge, offsetCrossEdge) * scale;
            // The negated form also rejects NaN.
            if (!(t >= 0f && t <= distance))
                return false;
            distance = t;
            return true;
        }
    }

    struct TriangleBounds
    {
        public Num Min;
        public int Triangle;
        public Num Max;

        /// <summary>
        /// Inverted infinite bounds, so that the first encapsulated point or box replaces them
        /// entirely.
        /// </summary>
        public static TriangleBounds Empty => new() { Min = new(float.PositiveInfinity), Max = new(float.NegativeInfinity) };

        public readonly Num Center => (Min + Max) * 0.5f;

        /// <summary>
        /// Half of the actual surface area. The missing factor of 2 does not matter, because areas
        /// are only compared with each other.
        /// </summary>
        public readonly float SurfaceArea
        {
            get
            {
                // Empty bounds have a size of negative infinity. Without the limit, their area
                // would be infinite, and its product with a count of 0 would be NaN.
                var size = Num.Max(Max - Min, Num.Zero);
                return size.X * size.Y + size.Y * size.Z + size.Z * size.X;
            }
        }

        public static TriangleBounds FromTriangle(in Triangle triangle, int index)
        {
            TriangleBounds box = Empty;
            box.Triangle = index;
            box.Encapsulate(triangle.Vertex);
            box.Encapsulate(triangle.Vertex + triangle.FirstEdge);
            box.Encapsulate(triangle.Vertex + triangle.SecondEdge);
            return box;
        }

        public void Encapsulate(Num point) => (Min, Max) = (Num.Min(Min, point), Num.Max(Max, point));

        public void Encapsulate(in TriangleBounds other) => (Min, Max) = (Num.Min(Min, other.Min), Num.Max(Max, other.Max));
    }
}
