using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Num = System.Numerics.Vector3;

namespace Engine.Picking;

/// <summary>A bounding volume hierarchy of the triangles in a mesh. All colliders of a mesh share one tree.</summary>
sealed class TriangleTree
{
    const int FewTriangles = 4;
    const int Slices = 8;

    /// <summary>The level from which on nodes are split in the middle, which limits the depth of the tree.</summary>
    const int DeepLevel = 32;

    static readonly ConditionalWeakTable<Mesh, TriangleTree> known = [];

    readonly Triangle[] triangles;
    readonly List<TreeNode> nodes = [];

    TriangleTree(Mesh mesh)
    {
        if (!mesh.isReadable)
            Debug.LogError("Rays cannot hit this mesh: its vertices are only in GPU memory.", mesh);
        Triangle[] found = mesh.isReadable ? Read(mesh) : [];
        var boxes = new Box[found.Length];
        for (int i = 0; i < boxes.Length; i++)
            boxes[i] = Box.Around(found[i], i);
        Build(boxes, 0, 0);
        triangles = Array.ConvertAll(boxes, box => found[box.Triangle]);
    }

    public static TriangleTree Of(Mesh mesh) => known.GetValue(mesh, static mesh => new(mesh));

    /// <summary>Removes the tree of a mesh that may have changed.</summary>
    public static void Forget(Mesh? mesh)
    {
        if (mesh is not null)
            known.Remove(mesh);
    }

    /// <summary>Finds the nearest hit. The distance is measured in lengths of the direction.</summary>
    public bool Raycast(Vector3 origin, Vector3 direction, float length, out float distance)
    {
        distance = length;
        if (triangles.Length == 0)
            return false;
        var ray = new BoxRay(origin, direction);
        var (from, along) = (TreeNode.Convert(origin), TreeNode.Convert(direction));
        var all = CollectionsMarshal.AsSpan(nodes);
        Unsafe.SkipInit(out WaitingNodes waiting);
        int count = 0;
        bool hit = false;
        int at = float.IsInfinity(ray.Enter(all[0], length)) ? TreeNode.None : 0;
        while (at != TreeNode.None)
        {
            ref readonly TreeNode node = ref all[at];
            if (node.Right >= 0)
                at = ray.Descend(all, node, distance, ref waiting, ref count);
            else
            {
                foreach (ref readonly Triangle triangle in triangles.AsSpan(node.Left, -node.Right))
                    hit |= triangle.Raycast(from, along, ref distance);
                at = TreeNode.None;
            }
            if (at == TreeNode.None)
                at = BoxRay.Next(ref waiting, ref count, distance);
        }
        return hit;
    }

    static Triangle[] Read(Mesh mesh)
    {
        Vector3[] corners = mesh.vertices;
        var found = new List<Triangle>();
        for (int part = 0; part < mesh.subMeshCount; part++)
        {
            if (mesh.GetTopology(part) != MeshTopology.Triangles)
                continue;
            int[] indices = mesh.GetTriangles(part);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                Num corner = TreeNode.Convert(corners[indices[i]]);
                Num first = TreeNode.Convert(corners[indices[i + 1]]) - corner;
                Num second = TreeNode.Convert(corners[indices[i + 2]]) - corner;
                found.Add(new(corner, first, second));
            }
        }
        return [.. found];
    }

    /// <summary>
    /// Creates the node for a range of triangles and its children. In a leaf, <see cref="TreeNode.Right"/> is the negative number
    /// of triangles.
    /// </summary>
    int Build(Span<Box> boxes, int start, int level)
    {
        Box around = Box.Empty,
            centers = Box.Empty;
        foreach (ref readonly Box box in boxes)
        {
            around.Grow(box);
            centers.Grow(box.Center);
        }
        int index = nodes.Count;
        var node = new TreeNode() { Min = around.Min, Max = around.Max };
        nodes.Add(node);
        if (boxes.Length <= FewTriangles)
            (node.Left, node.Right) = (start, -boxes.Length);
        else
        {
            int middle = Divide(boxes, centers, level);
            node.Left = Build(boxes[..middle], start, level + 1);
            node.Right = Build(boxes[middle..], start + middle, level + 1);
        }
        nodes[index] = node;
        return index;
    }

    /// <summary>
    /// Partitions the boxes at the best of several split planes and returns the start index of the second part.
    /// </summary>
    static int Divide(Span<Box> boxes, in Box centers, int level)
    {
        Num size = centers.Max - centers.Min;
        int axis =
            size.X >= size.Y && size.X >= size.Z ? 0
            : size.Y >= size.Z ? 1
            : 2;
        float first = centers.Min[axis];
        float perLength = Slices / size[axis];
        int middle = 0;
        if (level < DeepLevel && float.IsFinite(perLength))
        {
            int cut = BestCut(boxes, axis, first, perLength);
            for (int i = 0; i < boxes.Length; i++)
                if (Slice(boxes[i].Center[axis], first, perLength) < cut)
                    (boxes[middle], boxes[i], middle) = (boxes[i], boxes[middle], middle + 1);
        }
        if (middle > 0 && middle < boxes.Length)
            return middle;
        boxes.Sort((a, b) => a.Center[axis].CompareTo(b.Center[axis]));
        return boxes.Length / 2;
    }

    static int BestCut(Span<Box> boxes, int axis, float first, float perLength)
    {
        Span<Box> slices = stackalloc Box[Slices];
        Span<int> counts = stackalloc int[Slices];
        Span<float> before = stackalloc float[Slices];
        slices.Fill(Box.Empty);
        foreach (ref readonly Box box in boxes)
        {
            int slice = Slice(box.Center[axis], first, perLength);
            slices[slice].Grow(box);
            counts[slice]++;
        }
        Box grown = Box.Empty;
        int count = 0;
        for (int i = 1; i < Slices; i++)
        {
            grown.Grow(slices[i - 1]);
            before[i] = (count += counts[i - 1]) * grown.Surface;
        }
        (grown, count) = (Box.Empty, 0);
        int best = 1;
        float least = float.PositiveInfinity;
        for (int i = Slices - 1; i > 0; i--)
        {
            grown.Grow(slices[i]);
            float cost = before[i] + (count += counts[i]) * grown.Surface;
            if (cost < least)
                (best, least) = (i, cost);
        }
        return best;
    }

    static int Slice(float center, float first, float perLength) =>
        Math.Clamp((int)((center - first) * perLength), 0, Slices - 1);

    /// <summary>A vertex of a triangle and the edges to the other two vertices.</summary>
    readonly record struct Triangle(Num Corner, Num First, Num Second)
    {
        /// <summary>
        /// Intersects the triangle with a ray. If there is a hit within the distance, the distance is reduced to it.
        /// </summary>
        public bool Raycast(Num from, Num along, ref float distance)
        {
            var across = Num.Cross(along, Second);
            float volume = Num.Dot(First, across);
            if (volume == 0f)
                return false;
            float scale = 1f / volume;
            Num way = from - Corner;
            float u = Num.Dot(way, across) * scale;
            if (u is not (>= 0f and <= 1f))
                return false;
            var side = Num.Cross(way, First);
            float v = Num.Dot(along, side) * scale;
            if (v < 0f || u + v > 1f)
                return false;
            float t = Num.Dot(Second, side) * scale;
            if (!(t >= 0f && t <= distance))
                return false;
            distance = t;
            return true;
        }
    }

    struct Box
    {
        public Num Min;
        public int Triangle;
        public Num Max;

        public static Box Empty => new() { Min = new(float.PositiveInfinity), Max = new(float.NegativeInfinity) };

        public readonly Num Center => (Min + Max) * 0.5f;

        public readonly float Surface
        {
            get
            {
                var size = Num.Max(Max - Min, Num.Zero);
                return size.X * size.Y + size.Y * size.Z + size.Z * size.X;
            }
        }

        public static Box Around(in Triangle triangle, int index)
        {
            Box box = Empty;
            box.Triangle = index;
            box.Grow(triangle.Corner);
            box.Grow(triangle.Corner + triangle.First);
            box.Grow(triangle.Corner + triangle.Second);
            return box;
        }

        public void Grow(Num point) => (Min, Max) = (Num.Min(Min, point), Num.Max(Max, point));

        public void Grow(in Box other) => (Min, Max) = (Num.Min(Min, other.Min), Num.Max(Max, other.Max));
    }
}
