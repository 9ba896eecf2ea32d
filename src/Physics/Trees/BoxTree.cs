using Num = System.Numerics.Vector3;

namespace Engine.Picking;

/// <summary>
/// A dynamic bounding volume hierarchy of colliders. Leaves have a margin, so that small movements do not change the tree.
/// Rotations keep it balanced.
/// </summary>
sealed class BoxTree
{
    public const int None = TreeNode.None;

    static readonly Num room = new(0.25f);

    TreeNode[] nodes = new TreeNode[16];
    Link[] links = new Link[16];
    int used;
    int free = None;
    int root = None;

    /// <summary>Adds a collider and returns its leaf.</summary>
    public int Add(in Bounds bounds, Collider collider)
    {
        int leaf = Take();
        links[leaf].Collider = collider;
        SetBox(leaf, bounds);
        Insert(leaf);
        return leaf;
    }

    public void Move(int leaf, in Bounds bounds)
    {
        var (min, max) = Corners(bounds);
        ref TreeNode node = ref nodes[leaf];
        if (Num.Min(node.Min, min) == node.Min && Num.Max(node.Max, max) == node.Max)
            return;
        Detach(leaf);
        SetBox(leaf, bounds);
        Insert(leaf);
    }

    public void Remove(int leaf)
    {
        Detach(leaf);
        Free(leaf);
    }

    /// <summary>Enumerates the colliders whose bounds a ray hits, approximately sorted by distance.</summary>
    public Walk Along(Ray ray) => new(this, ray);

    /// <summary>Adds all colliders whose bounds may overlap a box to a list.</summary>
    public void Find(in Bounds bounds, List<Collider> found)
    {
        var (min, max) = Corners(bounds);
        Span<int> waiting = stackalloc int[64];
        int count = 0;
        if (root != None)
            waiting[count++] = root;
        while (count > 0)
        {
            int at = waiting[--count];
            ref readonly TreeNode node = ref nodes[at];
            if (Num.Min(node.Max, min) != min || Num.Max(node.Min, max) != max)
                continue;
            if (links[at].Collider is { } collider)
            {
                found.Add(collider);
                continue;
            }
            waiting[count++] = node.Left;
            waiting[count++] = node.Right;
        }
    }

    /// <summary>
    /// Converts bounds to their corners. Invalid numbers become zero, because they would corrupt the bounds of all parent nodes.
    /// </summary>
    static (Num Min, Num Max) Corners(in Bounds bounds)
    {
        var (min, max) = (TreeNode.Convert(bounds.min), TreeNode.Convert(bounds.max));
        float sum = Num.Dot(min, Num.One) + Num.Dot(max, Num.One);
        return float.IsFinite(sum) ? (min, max) : default;
    }

    void SetBox(int leaf, in Bounds bounds)
    {
        var (min, max) = Corners(bounds);
        nodes[leaf] = new() { Min = min - room, Max = max + room };
    }

    void Insert(int leaf)
    {
        if (root == None)
        {
            links[root = leaf].Parent = None;
            return;
        }
        int beside = FindPlace(leaf);
        int parent = Take();
        Replace(beside, parent);
        (nodes[parent].Left, nodes[parent].Right) = (beside, leaf);
        links[beside].Parent = links[leaf].Parent = parent;
        Mend(parent);
    }

    /// <summary>Returns the node next to which a leaf increases the surface area of the tree the least.</summary>
    int FindPlace(int leaf)
    {
        int at = root;
        while (links[at].Collider is null)
        {
            float grown = Surface(at, leaf);
            float growth = grown - Surface(at, at);
            float left = Cost(nodes[at].Left);
            float right = Cost(nodes[at].Right);
            if (grown < left + growth && grown < right + growth)
                break;
            at = left < right ? nodes[at].Left : nodes[at].Right;
        }
        return at;

        float Cost(int child) => Surface(child, leaf) - (links[child].Collider is null ? Surface(child, child) : 0f);
    }

    /// <summary>
    /// Returns half the surface area of the bounds around two nodes, which is proportional to the probability that a ray hits
    /// them.
    /// </summary>
    float Surface(int a, int b)
    {
        Num size = Num.Max(nodes[a].Max, nodes[b].Max) - Num.Min(nodes[a].Min, nodes[b].Min);
        return size.X * size.Y + size.Y * size.Z + size.Z * size.X;
    }

    void Detach(int leaf)
    {
        int parent = links[leaf].Parent;
        if (parent == None)
        {
            root = None;
            return;
        }
        int sibling = nodes[parent].Left == leaf ? nodes[parent].Right : nodes[parent].Left;
        Replace(parent, sibling);
        int above = links[sibling].Parent;
        Free(parent);
        Mend(above);
    }

    /// <summary>Replaces a node below its parent with another node.</summary>
    void Replace(int node, int other)
    {
        int parent = links[node].Parent;
        links[other].Parent = parent;
        if (parent == None)
            root = other;
        else if (nodes[parent].Left == node)
            nodes[parent].Left = other;
        else
            nodes[parent].Right = other;
    }

    /// <summary>Rebalances the tree and updates the bounds from a node up to the root.</summary>
    void Mend(int at)
    {
        for (; at != None; at = links[at].Parent)
        {
            int slope = links[nodes[at].Right].Height - links[nodes[at].Left].Height;
            if (Math.Abs(slope) > 1)
                at = Lift(at, slope > 0 ? nodes[at].Right : nodes[at].Left);
            else
                Fit(at);
        }
    }

    /// <summary>
    /// Rotates the tree: the higher child of a node takes the position of the node, which receives the child's lower subtree.
    /// </summary>
    int Lift(int node, int child)
    {
        var (left, right) = (nodes[child].Left, nodes[child].Right);
        var (high, low) = links[left].Height > links[right].Height ? (left, right) : (right, left);
        Replace(node, child);
        if (nodes[node].Left == child)
            nodes[node].Left = low;
        else
            nodes[node].Right = low;
        links[low].Parent = node;
        (nodes[child].Left, nodes[child].Right) = (node, high);
        links[node].Parent = child;
        Fit(node);
        Fit(child);
        return child;
    }

    void Fit(int at)
    {
        ref TreeNode node = ref nodes[at];
        node.Min = Num.Min(nodes[node.Left].Min, nodes[node.Right].Min);
        node.Max = Num.Max(nodes[node.Left].Max, nodes[node.Right].Max);
        links[at].Height = 1 + Math.Max(links[node.Left].Height, links[node.Right].Height);
    }

    int Take()
    {
        int node = free;
        if (node != None)
            free = links[node].Parent;
        else if ((node = used++) == nodes.Length)
        {
            Array.Resize(ref nodes, node * 2);
            Array.Resize(ref links, node * 2);
        }
        links[node] = new() { Parent = None };
        return node;
    }

    void Free(int node)
    {
        links[node] = new() { Parent = free };
        free = node;
    }

    /// <summary>The links of a node. Only leaves have a collider.</summary>
    struct Link
    {
        public Collider? Collider;
        public int Parent;
        public int Height;
    }

    internal ref struct Walk
    {
        readonly BoxTree tree;
        readonly BoxRay ray;
        WaitingNodes waiting;
        int count;

        public Walk(BoxTree tree, Ray ray)
        {
            this.tree = tree;
            this.ray = new(ray.origin, ray.direction);
            if (tree.root != None)
                waiting[count++] = (tree.root, 0f);
        }

        /// <summary>
        /// Returns the next collider whose bounds the ray hits within a distance, or null. The distance may decrease between
        /// calls.
        /// </summary>
        public Collider? Next(float length)
        {
            int at = BoxRay.Next(ref waiting, ref count, length);
            while (at != None)
            {
                if (tree.links[at].Collider is { } collider)
                    return collider;
                at = ray.Descend(tree.nodes, tree.nodes[at], length, ref waiting, ref count);
                if (at == None)
                    at = BoxRay.Next(ref waiting, ref count, length);
            }
            return null;
        }
    }
}
