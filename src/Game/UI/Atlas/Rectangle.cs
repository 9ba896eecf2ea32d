using Engine;

namespace VoskPallad;

/// <summary>An area of a packer: reserved, free or divided into smaller areas.</summary>
public abstract class Rectangle(int x, int y, int width, int height)
{
    public RectInt position = new(x, y, width, height);

    /// <summary>Whether the entire area is reserved.</summary>
    public bool used;

    /// <summary>The areas into which this one is divided; null if it is not divided.</summary>
    List<Rectangle>? parts;

    /// <summary>The part of the height or width that the child areas occupy.</summary>
    private protected int taken;

    /// <summary>Reserves an area of this size and returns it, or null if there is not enough free space.</summary>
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

    /// <summary>
    /// Releases the area that was reserved at exactly this position. An area whose child areas are all free is merged again.
    /// </summary>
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

    /// <summary>
    /// Adds a child area that has space for a rectangle of this size. Returns null if not enough space remains.
    /// </summary>
    private protected abstract Rectangle? Divide(List<Rectangle> parts, int w, int h);
}

/// <summary>An area that is divided into rows, from the bottom to the top.</summary>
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
        // Search the lowest rows first, so that high rows stay free for high rectangles.
        rows.Sort(static (a, b) => a.position.height.CompareTo(b.position.height));
        return row;
    }
}

/// <summary>An area that is divided into columns, from left to right.</summary>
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
