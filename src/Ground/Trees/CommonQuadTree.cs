using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>
/// The base class for quadtrees over a square area of the terrain. Each update finds the visible leaves and determines their
/// level of detail from their distance. The structure of the tree is fixed, and updates allocate no memory.
/// </summary>
/// <remarks> The nodes are stored level by level, each level in Morton order with x in the even bits. The children of node n are
/// 4n + 1 to 4n + 4, and the leaves of each node are contiguous. </remarks>
public abstract partial class CommonQuadTree
{
    protected readonly int m_MaxDepth;
    protected readonly int m_LeaveCount;
    protected readonly QuadTreeNode[] m_Nodes;

    /// <summary>The maximum distance of each level of detail. The last level has no limit.</summary>
    readonly int[] lodSettings;

    /// <summary>The finest level of a leaf.</summary>
    readonly int mipBias;

    /// <summary>The coarsest level of a leaf.</summary>
    readonly int maxMipLevel;

    /// <summary>The side length of a leaf in level 0 pages.</summary>
    readonly int leafSize;
    readonly (int Leaf, int Count, byte Level)[] visibleNodes;
    readonly List<RVTRequest> requests = [];
    int visibleNodeCount;

    /// <param name="maxGridCount">The number of leaves per side. Must be a power of two.</param>
    protected CommonQuadTree(int[] LODSettings, int maxGridCount, int maxMipLevel, int mipBias = 0, int leafSize = 1)
    {
        lodSettings = LODSettings;
        this.mipBias = mipBias;
        this.maxMipLevel = int.Clamp(LODSettings.Length - 1, 0, maxMipLevel);
        this.leafSize = leafSize;
        m_MaxDepth = int.Log2(maxGridCount);
        m_LeaveCount = 1 << 2 * m_MaxDepth;
        m_Nodes = new QuadTreeNode[GetLevelStart(m_MaxDepth + 1)];
        visibleNodes = new (int, int, byte)[m_LeaveCount];
        itemsByLeaf = new List<ItemRenderInfo>?[m_LeaveCount];
    }

    /// <summary>Gets or sets the x coordinate of the first leaf, in level 0 pages.</summary>
    protected int m_OffsetX { get; set; }

    /// <summary>Gets or sets the z coordinate of the first leaf, in level 0 pages.</summary>
    protected int m_OffsetZ { get; set; }

    /// <summary>Finds all visible leaves and their levels of detail.</summary>
    /// <param name="ignoreCamHeight">Whether only horizontal distances are used.</param>
    public void UpdateVisibility(Vector3 cameraPosition, in FrustumPlanes frustumPlanes, bool ignoreCamHeight) =>
        UpdateVisibility(new ReadOnlySpan<Vector3>(in cameraPosition), frustumPlanes, ignoreCamHeight);

    /// <summary>Finds all visible leaves for several cameras. The nearest camera determines the level of detail.</summary>
    public void UpdateVisibility(ReadOnlySpan<Vector3> cameraPositions, in FrustumPlanes frustumPlanes, bool ignoreCamHeight)
    {
        visibleNodeCount = 0;
        DoUpdateVisibility(0, 0, m_MaxDepth, cameraPositions, frustumPlanes, ignoreCamHeight);
    }

    /// <summary>
    /// Returns the page requests of the last update, without duplicates, in the order of the leaves. The objects are reused by
    /// the next call.
    /// </summary>
    public ReadOnlySpan<RVTRequest> GatherRequestInfo()
    {
        // The leaves of a page are contiguous, except for leaves that are not visible or have another level.
        Span<int> latestPages = stackalloc int[maxMipLevel + 1];
        latestPages.Fill(-1);
        int count = 0;
        foreach (var (leaf, _, level) in visibleNodes.AsSpan(0, visibleNodeCount))
        {
            int page = leaf >> 2 * int.Max(level - mipBias, 0);
            if (page == latestPages[level])
                continue;
            latestPages[level] = page;
            if (count == requests.Count)
                requests.Add(new());
            RVTRequest request = requests[count++];
            request.mipLevel = level;
            request.vAddress = GetAddress(leaf);
        }
        return CollectionsMarshal.AsSpan(requests)[..count];
    }

    /// <summary>Returns the index of the first node in a level.</summary>
    protected static int GetLevelStart(int level) => ((1 << 2 * level) - 1) / 3;

    /// <summary>
    /// Calculates the bounds of all nodes for a square area in world space. <see cref="TryGetLeafHeights"/> provides the
    /// heights of the leaves.
    /// </summary>
    protected void CalculateBounds(Vector3 corner, float size)
    {
        int firstLeaf = GetLevelStart(m_MaxDepth);
        float leafSize = size / (1 << m_MaxDepth);
        for (int leaf = 0; leaf < m_LeaveCount; leaf++)
        {
            var (column, row) = GetCell(leaf);
            ref QuadTreeNode node = ref m_Nodes[firstLeaf + leaf];
            node.valid = TryGetLeafHeights(column, row, out float minHeight, out float maxHeight);
            Vector3 min = new(corner.x + column * leafSize, minHeight, corner.z + row * leafSize);
            node.aabb.SetMinMax(min, new(min.x + leafSize, maxHeight, min.z + leafSize));
        }
        for (int i = firstLeaf - 1; i >= 0; i--)
            CombineChildBounds(i);
    }

    /// <summary>Returns the height range of a leaf, or false if it has no terrain.</summary>
    protected abstract bool TryGetLeafHeights(int column, int row, out float minHeight, out float maxHeight);

    static (int Column, int Row) GetCell(int leaf) =>
        ((int)Math.ReverseMortonCode2((uint)leaf), (int)Math.ReverseMortonCode2((uint)leaf >> 1));

    uint GetAddress(int leaf)
    {
        var (column, row) = GetCell(leaf);
        return RVTRequest.Address(m_OffsetX + column * leafSize, m_OffsetZ + row * leafSize);
    }

    void CombineChildBounds(int index)
    {
        ref QuadTreeNode node = ref m_Nodes[index];
        node.valid = false;
        foreach (ref readonly QuadTreeNode child in m_Nodes.AsSpan(4 * index + 1, 4))
        {
            if (!child.valid)
                continue;
            if (node.valid)
                node.aabb.Encapsulate(child.aabb);
            else
                node.aabb = child.aabb;
            node.valid = true;
        }
    }

    /// <param name="leaf">The first leaf in the node. The node has 2^<paramref name="height"/> leaves per side.</param>
    void DoUpdateVisibility(
        int index,
        int leaf,
        int height,
        ReadOnlySpan<Vector3> cameraPositions,
        ReadOnlySpan<Plane> frustumPlanes,
        bool ignoreCamHeight
    )
    {
        ref readonly QuadTreeNode node = ref m_Nodes[index];
        if (!node.valid || !FrustumPlanes.Intersects(frustumPlanes, node.aabb))
            return;
        var (nearest, center, farthest) = GetLevels(node.aabb, cameraPositions, ignoreCamHeight);
        // Distant nodes are finished early: all their leaves have the same level, whose pages are at least as large as the node.
        if (height == 0 || nearest - mipBias >= height && nearest == farthest)
        {
            visibleNodes[visibleNodeCount++] = (leaf, 1 << 2 * height, center);
            return;
        }
        height--;
        for (int i = 0; i < 4; i++)
            DoUpdateVisibility(
                4 * index + 1 + i,
                leaf + (i << 2 * height),
                height,
                cameraPositions,
                frustumPlanes,
                ignoreCamHeight
            );
    }

    /// <summary>Returns the levels of detail at the nearest point, the center and the farthest point of a box.</summary>
    (byte Nearest, byte Center, byte Farthest) GetLevels(
        in Bounds box,
        ReadOnlySpan<Vector3> cameraPositions,
        bool ignoreCamHeight
    )
    {
        var (nearest, center, farthest) = (byte.MaxValue, byte.MaxValue, byte.MaxValue);
        foreach (Vector3 position in cameraPositions)
        {
            Vector3 offset = position - box.center;
            Vector3 size = box.extents;
            if (ignoreCamHeight)
                offset.y = size.y = 0f;
            offset = new(MathF.Abs(offset.x), MathF.Abs(offset.y), MathF.Abs(offset.z));
            nearest = byte.Min(nearest, GetLevel(Vector3.Max(offset - size, default)));
            center = byte.Min(center, GetLevel(offset));
            farthest = byte.Min(farthest, GetLevel(offset + size));
        }
        return (nearest, center, farthest);
    }

    /// <summary>Returns the level of detail at a distance. The last level has no limit.</summary>
    byte GetLevel(Vector3 offset)
    {
        float distance = offset.magnitude;
        int level = mipBias;
        while (level < maxMipLevel && distance >= lodSettings[level])
            level++;
        return (byte)int.Min(level, maxMipLevel);
    }
}
