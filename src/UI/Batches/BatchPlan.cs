using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Groups the elements that can be drawn together. An element that overlaps another one must be drawn after it. Elements that do
/// not overlap can be reordered, so a list with a hundred equal entries needs as few draw calls as a single entry.
/// </summary>
sealed class BatchPlan
{
    /// <summary>
    /// The maximum number of vertices in a batch. Larger batches would make changes slow, because a change in one element
    /// rewrites its entire batch.
    /// </summary>
    public const int MostVertices = 2048;

    readonly List<Group> groups = [];
    readonly Dictionary<BatchKey, int> latest = [];

    public int Count { get; private set; }

    public Group this[int index] => groups[index];

    public void Clear()
    {
        for (int i = 0; i < Count; i++)
            groups[i].Clear();
        Count = 0;
        latest.Clear();
    }

    /// <summary>Adds a part that is drawn over all previous parts.</summary>
    public void Add(DrawnPart part)
    {
        if (!latest.TryGetValue(part.Key, out int at) || !CanJoin(part, at))
        {
            if (Count == groups.Count)
                groups.Add(new());
            latest[part.Key] = at = Count++;
            groups[at].Key = part.Key;
        }
        groups[at].Add(part);
    }

    bool CanJoin(DrawnPart part, int at)
    {
        if (groups[at].Vertices + part.Mesh.vertexCount > MostVertices)
            return false;
        for (int i = at + 1; i < Count; i++)
            if (groups[i].Covers(part.Space))
                return false;
        return true;
    }

    internal sealed class Group
    {
        const int BlockSize = 16;

        readonly List<Box> spaces = [];
        readonly List<Box> blocks = [];
        Box all = Box.Nothing;

        public BatchKey Key { get; set; }
        public List<DrawnPart> Parts { get; } = [];
        public int Vertices { get; private set; }

        public void Clear()
        {
            Parts.Clear();
            spaces.Clear();
            blocks.Clear();
            (Key, all, Vertices) = (default, Box.Nothing, 0);
        }

        public void Add(DrawnPart part)
        {
            Box space = part.Space;
            if (spaces.Count % BlockSize == 0)
                blocks.Add(space);
            else
                blocks[^1] = blocks[^1].With(space);
            all = all.With(space);
            Parts.Add(part);
            spaces.Add(space);
            Vertices += part.Mesh.vertexCount;
        }

        /// <summary>
        /// Returns whether any part of the group overlaps a box. Neighboring parts are usually added one after the other, so most
        /// blocks can be skipped.
        /// </summary>
        public bool Covers(in Box space)
        {
            if (!all.Overlaps(space))
                return false;
            ReadOnlySpan<Box> boxes = CollectionsMarshal.AsSpan(spaces);
            for (int block = blocks.Count - 1; block >= 0; block--)
            {
                if (!blocks[block].Overlaps(space))
                    continue;
                foreach (ref readonly Box box in boxes[(block * BlockSize)..Math.Min((block + 1) * BlockSize, boxes.Length)])
                    if (box.Overlaps(space))
                        return true;
            }
            return false;
        }
    }
}
