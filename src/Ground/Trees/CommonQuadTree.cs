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

    /// <summary>The distance up to which each level of detail is used.</summary>
    readonly int[] m_LODSettings;

    /// <summary>The finest and the coarsest level of a leaf.</summary>
    readonly int m_MipBias;
    readonly int m_MaxMipLevel;

    /// <summary>The side length of a leaf in address units.</summary>
    readonly int m_LeafSize;
    readonly (int Leaf, int Count, byte Level)[] visible;
    readonly List<RVTRequest> m_Requests = [];
    int m_VisibleNodes;

    /// <param name="maxGridCount">The number of leaves per side. Must be a power of two.</param>
    protected CommonQuadTree(int[] LODSettings, int maxGridCount, int maxMipLevel, int mipBias = 0, int leafSize = 1)
    {
        m_LODSettings = LODSettings;
        m_MipBias = mipBias;
        m_MaxMipLevel = int.Clamp(LODSettings.Length - 1, 0, maxMipLevel);
        m_LeafSize = leafSize;
        m_MaxDepth = int.Log2(maxGridCount);
        m_LeaveCount = 1 << 2 * m_MaxDepth;
        m_Nodes = new QuadTreeNode[LevelStart(m_MaxDepth + 1)];
        visible = new (int, int, byte)[m_LeaveCount];
        items = new List<ItemRenderInfo>?[m_LeaveCount];
    }

    /// <summary>Gets or sets the address of the first leaf.</summary>
    protected int m_OffsetX { get; set; }
    protected int m_OffsetZ { get; set; }

    /// <summary>Finds all visible leaves and their levels of detail.</summary>
    /// <param name="ignoreCamHeight">Whether only horizontal distances are used.</param>
    public void UpdateVisibility(Vector3 cameraPosition, in FrustumPlanes frustumPlanes, bool ignoreCamHeight) =>
        UpdateVisibility(new ReadOnlySpan<Vector3>(in cameraPosition), frustumPlanes, ignoreCamHeight);

    /// <summary>Finds all visible leaves for several cameras. The nearest camera determines the level of detail.</summary>
    public void UpdateVisibility(ReadOnlySpan<Vector3> cameraPositions, in FrustumPlanes frustumPlanes, bool ignoreCamHeight)
    {
        m_VisibleNodes = 0;
        DoUpdateVisibility(0, 0, m_MaxDepth, cameraPositions, frustumPlanes, ignoreCamHeight);
    }

    /// <summary>
    /// Returns the page requests of the last update, without duplicates, in the order of the leaves. The objects are reused by
    /// the next call.
    /// </summary>
    public ReadOnlySpan<RVTRequest> GatherRequestInfo()
    {
        // The leaves of a page are contiguous, except for leaves that are not visible or have another level.
        Span<int> latest = stackalloc int[m_MaxMipLevel + 1];
        latest.Fill(-1);
        int count = 0;
        foreach (var (leaf, _, level) in visible.AsSpan(0, m_VisibleNodes))
        {
            int page = leaf >> 2 * int.Max(level - m_MipBias, 0);
            if (page == latest[level])
                continue;
            latest[level] = page;
            if (count == m_Requests.Count)
                m_Requests.Add(new());
            RVTRequest request = m_Requests[count++];
            request.mipLevel = level;
            request.vAddress = AddressOf(leaf);
        }
        return CollectionsMarshal.AsSpan(m_Requests)[..count];
    }

    /// <summary>Returns the index of the first node in a level.</summary>
    protected static int LevelStart(int level) => ((1 << 2 * level) - 1) / 3;

    /// <summary>
    /// Calculates the bounds of all nodes for a square area in world space. <see cref="PlaceLeaf"/> provides the heights of the
    /// leaves.
    /// </summary>
    protected void Place(Vector3 corner, float side)
    {
        int first = LevelStart(m_MaxDepth);
        float cell = side / (1 << m_MaxDepth);
        for (int leaf = 0; leaf < m_LeaveCount; leaf++)
        {
            var (column, row) = CellOf(leaf);
            ref QuadTreeNode node = ref m_Nodes[first + leaf];
            node.valid = PlaceLeaf(column, row, out float lowest, out float highest);
            Vector3 min = new(corner.x + column * cell, lowest, corner.z + row * cell);
            node.aabb.SetMinMax(min, new(min.x + cell, highest, min.z + cell));
        }
        for (int i = first - 1; i >= 0; i--)
            PlaceAroundChildren(i);
    }

    /// <summary>Returns the height range of a leaf, or false if it has no terrain.</summary>
    protected abstract bool PlaceLeaf(int column, int row, out float lowest, out float highest);

    static (int Column, int Row) CellOf(int leaf) =>
        ((int)Math.ReverseMortonCode2((uint)leaf), (int)Math.ReverseMortonCode2((uint)leaf >> 1));

    uint AddressOf(int leaf)
    {
        var (column, row) = CellOf(leaf);
        return RVTRequest.Address(m_OffsetX + column * m_LeafSize, m_OffsetZ + row * m_LeafSize);
    }

    void PlaceAroundChildren(int index)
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
        if (!node.valid || !FrustumPlanes.Touches(frustumPlanes, node.aabb))
            return;
        var (nearest, middle, farthest) = LevelsOf(node.aabb, cameraPositions, ignoreCamHeight);
        // Distant nodes are finished early: all their leaves have the same level, whose pages are at least as large as the node.
        if (height == 0 || nearest - m_MipBias >= height && nearest == farthest)
        {
            visible[m_VisibleNodes++] = (leaf, 1 << 2 * height, middle);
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
    (byte Nearest, byte Middle, byte Farthest) LevelsOf(
        in Bounds box,
        ReadOnlySpan<Vector3> cameraPositions,
        bool ignoreCamHeight
    )
    {
        var (nearest, middle, farthest) = (byte.MaxValue, byte.MaxValue, byte.MaxValue);
        foreach (Vector3 position in cameraPositions)
        {
            Vector3 away = position - box.center;
            Vector3 size = box.extents;
            if (ignoreCamHeight)
                away.y = size.y = 0f;
            away = new(MathF.Abs(away.x), MathF.Abs(away.y), MathF.Abs(away.z));
            nearest = byte.Min(nearest, LevelAt(Vector3.Max(away - size, default)));
            middle = byte.Min(middle, LevelAt(away));
            farthest = byte.Min(farthest, LevelAt(away + size));
        }
        return (nearest, middle, farthest);
    }

    /// <summary>Returns the level of detail at a distance. The last level has no limit.</summary>
    byte LevelAt(Vector3 away)
    {
        float distance = away.magnitude;
        int level = m_MipBias;
        while (level < m_MaxMipLevel && distance >= m_LODSettings[level])
            level++;
        return (byte)int.Min(level, m_MaxMipLevel);
    }
}
