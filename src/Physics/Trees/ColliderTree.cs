using Num = System.Numerics.Vector3;

namespace Engine.Picking;

/// <summary>
/// A dynamic bounding volume hierarchy of colliders. Leaves have a margin, so that small movements do not change the tree.
/// Rotations keep it balanced.
/// </summary>
sealed class ColliderTree
{
    public const int None = TreeNode.None;

    static readonly Num margin = new(0.25f);

    TreeNode[] nodes = new TreeNode[16];
    Link[] links = new Link[16];
    int nodeCount;
    int firstFree = None;
    int root = None;

    /// <summary>Adds a collider and returns its leaf.</summary>
    public int Add(in Bounds bounds, Collider collider)
    {
        int leaf = Allocate();
        links[leaf].Collider = collider;
        SetBounds(leaf, bounds);
        Insert(leaf);
        return leaf;
    }

    public void Move(int leaf, in Bounds bounds)
    {
        var (min, max) = GetCorners(bounds);
        ref TreeNode node = ref nodes[leaf];
        if (Num.Min(node.Min, min) == node.Min && Num.Max(node.Max, max) == node.Max)
            return;
        Detach(leaf);
        SetBounds(leaf, bounds);
        Insert(leaf);
    }

    public void Remove(int leaf)
    {
        Detach(leaf);
        Release(leaf);
    }

    /// <summary>Enumerates the colliders whose bounds a ray hits, approximately sorted by distance.</summary>
    public Traversal Traverse(Ray ray) => new(this, ray);

    /// <summary>Adds all colliders whose bounds may overlap a box to a list.</summary>
    public void Find(in Bounds bounds, List<Collider> results)
    {
        var (min, max) = GetCorners(bounds);
        Span<int> stack = stackalloc int[64];
        int count = 0;
        if (root != None)
            stack[count++] = root;
        while (count > 0)
        {
            int index = stack[--count];
            ref readonly TreeNode node = ref nodes[index];
            if (Num.Min(node.Max, min) != min || Num.Max(node.Min, max) != max)
                continue;
            if (links[index].Collider is { } collider)
            {
                results.Add(collider);
                continue;
            }
            stack[count++] = node.Left;
            stack[count++] = node.Right;
        }
    }

    /// <summary>
    /// Converts bounds to their corners. Invalid numbers become zero, because they would corrupt the bounds of all parent nodes.
    /// </summary>
    static (Num Min, Num Max) GetCorners(in Bounds bounds)
    {
        var (min, max) = (TreeNode.Convert(bounds.min), TreeNode.Convert(bounds.max));
        float sum = Num.Dot(min, Num.One) + Num.Dot(max, Num.One);
        return float.IsFinite(sum) ? (min, max) : default;
    }

    void SetBounds(int leaf, in Bounds bounds)
    {
        var (min, max) = GetCorners(bounds);
        nodes[leaf] = new() { Min = min - margin, Max = max + margin };
    }

    void Insert(int leaf)
    {
        if (root == None)
        {
            links[root = leaf].Parent = None;
            return;
        }
        int sibling = FindSibling(leaf);
        int parent = Allocate();
        Replace(sibling, parent);
        (nodes[parent].Left, nodes[parent].Right) = (sibling, leaf);
        links[sibling].Parent = links[leaf].Parent = parent;
        Rebalance(parent);
    }

    /// <summary>Returns the node next to which a leaf increases the surface area of the tree the least.</summary>
    int FindSibling(int leaf)
    {
        int index = root;
        while (links[index].Collider is null)
        {
            float combined = GetSurfaceArea(index, leaf);
            float growth = combined - GetSurfaceArea(index, index);
            float left = Cost(nodes[index].Left);
            float right = Cost(nodes[index].Right);
            if (combined < left + growth && combined < right + growth)
                break;
            index = left < right ? nodes[index].Left : nodes[index].Right;
        }
        return index;

        float Cost(int child) =>
            GetSurfaceArea(child, leaf) - (links[child].Collider is null ? GetSurfaceArea(child, child) : 0f);
    }

    /// <summary>
    /// Returns half the surface area of the bounds around two nodes, which is proportional to the probability that a ray hits
    /// them.
    /// </summary>
    float GetSurfaceArea(int a, int b)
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
        int ancestor = links[sibling].Parent;
        Release(parent);
        Rebalance(ancestor);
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
    void Rebalance(int index)
    {
        for (; index != None; index = links[index].Parent)
        {
            int heightDifference = links[nodes[index].Right].Height - links[nodes[index].Left].Height;
            if (Math.Abs(heightDifference) > 1)
                index = RotateUp(index, heightDifference > 0 ? nodes[index].Right : nodes[index].Left);
            else
                UpdateNode(index);
        }
    }

    /// <summary>
    /// Rotates the tree: the higher child of a node takes the position of the node, which receives the child's lower subtree.
    /// </summary>
    int RotateUp(int node, int child)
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
        UpdateNode(node);
        UpdateNode(child);
        return child;
    }

    void UpdateNode(int index)
    {
        ref TreeNode node = ref nodes[index];
        node.Min = Num.Min(nodes[node.Left].Min, nodes[node.Right].Min);
        node.Max = Num.Max(nodes[node.Left].Max, nodes[node.Right].Max);
        links[index].Height = 1 + Math.Max(links[node.Left].Height, links[node.Right].Height);
    }

    int Allocate()
    {
        int node = firstFree;
        if (node != None)
            firstFree = links[node].Parent;
        else if ((node = nodeCount++) == nodes.Length)
        {
            Array.Resize(ref nodes, node * 2);
            Array.Resize(ref links, node * 2);
        }
        links[node] = new() { Parent = None };
        return node;
    }

    void Release(int node)
    {
        links[node] = new() { Parent = firstFree };
        firstFree = node;
    }

    /// <summary>The links of a node. Only leaves have a collider.</summary>
    struct Link
    {
        public Collider? Collider;
        public int Parent;
        public int Height;
    }

    internal ref struct Traversal
    {
        readonly ColliderTree tree;
        readonly BoxRay ray;
        NodeStack stack;
        int count;

        public Traversal(ColliderTree tree, Ray ray)
        {
            this.tree = tree;
            this.ray = new(ray.origin, ray.direction);
            if (tree.root != None)
                stack[count++] = (tree.root, 0f);
        }

        /// <summary>
        /// Returns the next collider whose bounds the ray hits within a distance, or null. The caller may reduce the distance
        /// between calls.
        /// </summary>
        public Collider? Next(float maxDistance)
        {
            int index = BoxRay.Next(ref stack, ref count, maxDistance);
            while (index != None)
            {
                if (tree.links[index].Collider is { } collider)
                    return collider;
                index = ray.Descend(tree.nodes, tree.nodes[index], maxDistance, ref stack, ref count);
                if (index == None)
                    index = BoxRay.Next(ref stack, ref count, maxDistance);
            }
            return null;
        }
    }
}
