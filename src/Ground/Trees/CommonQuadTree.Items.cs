using Engine;

namespace NimbraRenderer.RVT;

// Decals and roads: each leaf has a list of the items that cover it.
public partial class CommonQuadTree
{
    readonly List<ItemRenderInfo>?[] items;

    /// <summary>
    /// Gets the width of the area around a cell whose items also belong to the cell. It corresponds to the border that texture
    /// filtering needs.
    /// </summary>
    public float Margin { get; init; }

    /// <summary>Replaces the items of all leaves.</summary>
    public void UpdateDecals(List<ItemRenderInfo>? decalInfoList)
    {
        items.AsSpan().Clear();
        foreach (ItemRenderInfo item in decalInfoList ?? [])
            Lay(item, 0);
    }

    /// <summary>Returns the items of a page in painting order, or null if there are none.</summary>
    /// <param name="x">The corner of the page in cells of the tree, together with <paramref name="z"/>.</param>
    public ItemRenderInfo[]? GetIntersectDecals(int x, int z, int mipLevel)
    {
        int first = (int)(Math.MortonCode2((uint)x) | Math.MortonCode2((uint)z) << 1);
        int count = int.Min(1 << 2 * mipLevel, m_LeaveCount - first);
        List<ItemRenderInfo>? found = null;
        foreach (List<ItemRenderInfo>? onLeaf in items.AsSpan(first, count))
        {
            foreach (ItemRenderInfo item in onLeaf ?? [])
            {
                found ??= [];
                if (!found.Exists(other => other.instanceID == item.instanceID))
                    found.Add(item);
            }
        }
        // Overlapping items must have the same order on all pages, otherwise the edges of the pages would be visible.
        found?.Sort(static (a, b) => a.CompareTo(b) is var order and not 0 ? order : a.instanceID.CompareTo(b.instanceID));
        return found?.ToArray();
    }

    void Lay(ItemRenderInfo item, int index)
    {
        var ground = OBB.FromAABB(m_Nodes[index].aabb);
        ground.size += new Vector2(Margin, Margin) * 2f;
        if (!Math.isOBBOverlap(item.obb, ground))
            return;
        int leaf = index - LevelStart(m_MaxDepth);
        if (leaf >= 0)
            (items[leaf] ??= []).Add(item);
        for (int i = 1; i <= 4 && leaf < 0; i++)
            Lay(item, 4 * index + i);
    }
}
