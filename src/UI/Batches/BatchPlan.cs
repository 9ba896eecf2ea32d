using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Groups the elements that can be drawn together. If elements overlap, the one in front must be drawn last. Elements that do
/// not overlap can be reordered, so a list with a hundred equal entries needs hardly more draw calls than a single entry.
/// </summary>
sealed class BatchPlan
{
    /// <summary>
    /// The maximum number of vertices in a batch. Larger batches would make changes slow, because a change in one element
    /// rewrites its entire batch.
    /// </summary>
    public const int MaxVertices = 2048;

    readonly List<Group> groups = [];
    readonly Dictionary<BatchKey, int> lastGroupByKey = [];

    public int Count { get; private set; }

    public Group this[int index] => groups[index];

    public void Clear()
    {
        for (int i = 0; i < Count; i++)
            groups[i].Clear();
        Count = 0;
        lastGroupByKey.Clear();
    }

    /// <summary>Adds a part that is drawn over all previous parts.</summary>
    public void Add(DrawnPart part)
    {
        if (!lastGroupByKey.TryGetValue(part.Key, out int index) || !CanAddTo(part, index))
        {
            if (Count == groups.Count)
                groups.Add(new());
            lastGroupByKey[part.Key] = index = Count++;
            groups[index].Key = part.Key;
        }
        groups[index].Add(part);
    }

    bool CanAddTo(DrawnPart part, int index)
    {
        if (groups[index].VertexCount + part.Mesh.vertexCount > MaxVertices)
            return false;
        for (int i = index + 1; i < Count; i++)
            if (groups[i].Overlaps(part.Area))
                return false;
        return true;
    }

    internal sealed class Group
    {
        const int BlockSize = 16;

        readonly List<Box> areas = [];
        readonly List<Box> blockBounds = [];
        Box bounds = Box.Empty;

        public BatchKey Key { get; set; }
        public List<DrawnPart> Parts { get; } = [];
        public int VertexCount { get; private set; }

        public void Clear()
        {
            Parts.Clear();
            areas.Clear();
            blockBounds.Clear();
            (Key, bounds, VertexCount) = (default, Box.Empty, 0);
        }

        public void Add(DrawnPart part)
        {
            Box area = part.Area;
            if (areas.Count % BlockSize == 0)
                blockBounds.Add(area);
            else
                blockBounds[^1] = blockBounds[^1].Union(area);
            bounds = bounds.Union(area);
            Parts.Add(part);
            areas.Add(area);
            VertexCount += part.Mesh.vertexCount;
        }

        /// <summary>
        /// Returns whether any part of the group overlaps a box. Neighboring parts are usually added one after the other, so
        /// most blocks of parts can be skipped.
        /// </summary>
        public bool Overlaps(in Box area)
        {
            if (!bounds.Overlaps(area))
                return false;
            ReadOnlySpan<Box> boxes = CollectionsMarshal.AsSpan(areas);
            for (int block = blockBounds.Count - 1; block >= 0; block--)
            {
                if (!blockBounds[block].Overlaps(area))
                    continue;
                foreach (ref readonly Box box in boxes[(block * BlockSize)..Math.Min((block + 1) * BlockSize, boxes.Length)])
                    if (box.Overlaps(area))
                        return true;
            }
            return false;
        }
    }
}
