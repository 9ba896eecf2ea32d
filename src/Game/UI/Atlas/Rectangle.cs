using Engine;

namespace VoskPallad;

/// <summary>A part of a packer's space: handed out, free, or divided.</summary>
public abstract class Rectangle(int x, int y, int width, int height)
{
    public RectInt position = new(x, y, width, height);

    /// <summary>It is handed out as a whole.</summary>
    public bool used;

    /// <summary>What it is divided into; null while it is in one piece.</summary>
    List<Rectangle>? parts;

    /// <summary>How much of its length they take.</summary>
    private protected int taken;

    /// <summary>Hands out a part of this size, or the whole; null when it does not fit.</summary>
    public Rectangle? Insert(int w, int h)
    {
        if (used || position.width < w || position.height < h)
            return null;
        if (parts is null && (position.width, position.height) == (w, h))
        {
            used = true;
            return this;
        }
        parts ??= [];
        foreach (Rectangle part in parts)
            if (part.Insert(w, h) is { } found)
                return found;
        return Divide(parts, w, h)?.Insert(w, h);
    }

    /// <summary>Takes back what was handed out at exactly this place. Once all parts are free it is one piece again.</summary>
    public bool Remove(RectInt rect)
    {
        if (!Contains(rect))
            return false;
        if (used && position == rect)
        {
            used = false;
            return true;
        }
        if (parts is null || !parts.Exists(part => part.Remove(rect)))
            return false;
        if (parts.TrueForAll(static part => !part.used && part.parts is null))
            (parts, taken) = (null, 0);
        return true;
    }

    public bool Contains(RectInt rect) =>
        rect.x >= position.x && rect.y >= position.y && rect.xMax <= position.xMax && rect.yMax <= position.yMax;

    /// <summary>Adds a part that has room for something of this size; null when there is too little left.</summary>
    private protected abstract Rectangle? Divide(List<Rectangle> parts, int w, int h);
}

/// <summary>A rectangle that is divided into rows, from its lower edge upwards.</summary>
public sealed class Column(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    public int heightAvailable => used ? 0 : position.height - taken;

    private protected override Rectangle? Divide(List<Rectangle> rows, int w, int h)
    {
        if (heightAvailable < h)
            return null;
        var row = new Row(position.x, position.y + taken, position.width, h);
        taken += h;
        rows.Add(row);
        // Low pieces leave the high rows to others.
        rows.Sort(static (a, b) => a.position.height.CompareTo(b.position.height));
        return row;
    }
}

/// <summary>A rectangle that is divided into columns, from its left edge to the right.</summary>
public sealed class Row(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    public int widthAvailable => used ? 0 : position.width - taken;

    private protected override Rectangle? Divide(List<Rectangle> columns, int w, int h)
    {
        if (widthAvailable < w)
            return null;
        var column = new Column(position.x + taken, position.y, w, position.height);
        taken += w;
        columns.Add(column);
        return column;
    }
}
