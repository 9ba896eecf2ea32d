using Engine;

namespace VoskPallad;

/// <summary>Divides its space into rows, those into columns, and so on: each piece goes where it first fits.</summary>
public sealed class GreedyPacker(int w, int h) : IBinaryPacker
{
    public Rectangle root = new Column(0, 0, w, h);

    public RectInt Insert(int w, int h) => root.Insert(w, h)?.position ?? new(-1, -1, -1, -1);

    public void Remove(RectInt pos) => root.Remove(pos);
}
