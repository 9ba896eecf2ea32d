using Engine;

namespace NimbraRenderer.RVT;

// Decals and roads: each leaf knows those that lie on it.
public partial class CommonQuadTree
{
    readonly List<ItemRenderInfo>?[] items;

    /// <summary>How far around a cell its picture goes on, for what smooths it. Items there belong to the cell too.</summary>
    public float Margin { get; init; }

    /// <summary>Lays items on the leaves that they cover, in the place of those that lay there.</summary>
    public void UpdateDecals(List<ItemRenderInfo>? decalInfoList)
    {
        items.AsSpan().Clear();
        foreach (ItemRenderInfo item in decalInfoList ?? [])
            Lay(item, 0);
    }

    /// <summary>The items on a page, in the order in which they are drawn; null when there are none.</summary>
    /// <param name="x">The page's corner within the tree, in cells, as <paramref name="z"/>.</param>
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
        // Two that overlap have the same order on every page, or one could see where the pages meet.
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
