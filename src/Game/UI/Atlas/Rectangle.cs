using Engine;

namespace VoskPallad;

/// <summary>An area of a packer: reserved, free or divided into smaller areas.</summary>
public abstract class Rectangle(int x, int y, int width, int height)
{
    public RectInt position = new(x, y, width, height);

    /// <summary>Whether the entire area is reserved.</summary>
    public bool used;

    /// <summary>The areas into which this area is divided; null if it is not divided.</summary>
    List<Rectangle>? children;

    /// <summary>The part of the height or width that the child areas occupy.</summary>
    private protected int occupiedLength;

    /// <summary>Reserves an area of this size and returns it, or null if there is not enough free space.</summary>
    public Rectangle? Insert(int w, int h)
    {
        if (used || position.width < w || position.height < h)
            return null;
        if (children is null && (position.width, position.height) == (w, h))
        {
            used = true;
            return this;
        }
        children ??= [];
        foreach (Rectangle child in children)
            if (child.Insert(w, h) is { } result)
                return result;
        return AddChild(children, w, h)?.Insert(w, h);
    }

    /// <summary>
    /// Releases the area that was reserved at exactly this position. An area whose child areas are all free is merged again.
    /// Returns false if there is no such area.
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
        if (children is null || !children.Exists(child => child.Remove(rect)))
            return false;
        if (children.TrueForAll(static child => !child.used && child.children is null))
            (children, occupiedLength) = (null, 0);
        return true;
    }

    public bool Contains(RectInt rect) =>
        rect.x >= position.x && rect.y >= position.y && rect.xMax <= position.xMax && rect.yMax <= position.yMax;

    /// <summary>
    /// Adds a child area that has space for a rectangle of this size. Returns null if not enough space remains.
    /// </summary>
    private protected abstract Rectangle? AddChild(List<Rectangle> areas, int w, int h);
}

/// <summary>An area that is divided into rows, from the bottom to the top.</summary>
public sealed class Column(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    public int heightAvailable => used ? 0 : position.height - occupiedLength;

    private protected override Rectangle? AddChild(List<Rectangle> rows, int w, int h)
    {
        if (heightAvailable < h)
            return null;
        var row = new Row(position.x, position.y + occupiedLength, position.width, h);
        occupiedLength += h;
        rows.Add(row);
        // Search the lowest rows first, so that high rows stay free for high rectangles.
        rows.Sort(static (a, b) => a.position.height.CompareTo(b.position.height));
        return row;
    }
}

/// <summary>An area that is divided into columns, from left to right.</summary>
public sealed class Row(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    public int widthAvailable => used ? 0 : position.width - occupiedLength;

    private protected override Rectangle? AddChild(List<Rectangle> columns, int w, int h)
    {
        if (widthAvailable < w)
            return null;
        var column = new Column(position.x + occupiedLength, position.y, w, position.height);
        occupiedLength += w;
        columns.Add(column);
        return column;
    }
}
