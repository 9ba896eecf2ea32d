using Engine;

namespace NimbraRenderer.RVT;

// Decals and roads: each leaf has a list of the items that cover it.
public partial class CommonQuadTree
{
    readonly List<ItemRenderInfo>?[] itemsByLeaf;

    /// <summary>
    /// Gets the width of the area around a leaf whose items also belong to the leaf. It corresponds to the border that texture
    /// filtering needs.
    /// </summary>
    public float Margin { get; init; }

    /// <summary>Replaces the items of all leaves.</summary>
    public void UpdateDecals(List<ItemRenderInfo>? decalInfoList)
    {
        itemsByLeaf.AsSpan().Clear();
        foreach (ItemRenderInfo item in decalInfoList ?? [])
            AddItem(item, 0);
    }

    /// <summary>Returns the items of a page in painting order, or null if there are none.</summary>
    /// <param name="x">The x coordinate of the page's corner, in leaves of the tree.</param>
    public ItemRenderInfo[]? GetIntersectDecals(int x, int z, int mipLevel)
    {
        int firstLeaf = (int)(Math.MortonCode2((uint)x) | Math.MortonCode2((uint)z) << 1);
        int count = int.Min(1 << 2 * mipLevel, m_LeaveCount - firstLeaf);
        List<ItemRenderInfo>? result = null;
        foreach (List<ItemRenderInfo>? leafItems in itemsByLeaf.AsSpan(firstLeaf, count))
        {
            foreach (ItemRenderInfo item in leafItems ?? [])
            {
                result ??= [];
                if (!result.Exists(other => other.instanceID == item.instanceID))
                    result.Add(item);
            }
        }
        // Overlapping items must have the same order on all pages, otherwise the edges of the pages would be visible.
        result?.Sort(static (a, b) => a.CompareTo(b) is var order and not 0 ? order : a.instanceID.CompareTo(b.instanceID));
        return result?.ToArray();
    }

    void AddItem(ItemRenderInfo item, int index)
    {
        var area = OBB.FromAABB(m_Nodes[index].aabb);
        area.size += new Vector2(Margin, Margin) * 2f;
        if (!Math.isOBBOverlap(item.obb, area))
            return;
        int leaf = index - GetLevelStart(m_MaxDepth);
        if (leaf >= 0)
            (itemsByLeaf[leaf] ??= []).Add(item);
        for (int i = 1; i <= 4 && leaf < 0; i++)
            AddItem(item, 4 * index + i);
    }
}
