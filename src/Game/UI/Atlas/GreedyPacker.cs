using Engine;

namespace VoskPallad;

/// <summary>
/// A rectangle packer that divides its space into rows, the rows into columns, and so on. Each rectangle is placed in the first
/// free space that is large enough.
/// </summary>
public sealed class GreedyPacker(int w, int h) : IBinaryPacker
{
    public Rectangle root = new Column(0, 0, w, h);

    public RectInt Insert(int w, int h) => root.Insert(w, h)?.position ?? new(-1, -1, -1, -1);

    public void Remove(RectInt pos) => root.Remove(pos);
}
