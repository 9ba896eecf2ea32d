using Engine;

namespace VoskPallad;

/// <summary>A part of a packer's space: handed out, free, or divided.</summary>
public abstract class Rectangle(int x, int y, int width, int height)
{
    public RectInt position = new(x, y, width, height);

    /// <summary>It is handed out as a whole.</summary>
    public bool used;

    /// <summary>Nothing in it is handed out.</summary>
    internal abstract bool IsFree { get; }

    public bool Contains(RectInt rect) =>
        rect.x >= position.x && rect.y >= position.y && rect.xMax <= position.xMax && rect.yMax <= position.yMax;

    /// <summary>Hands out a part of this size, or the whole; null when it does not fit.</summary>
    public abstract Rectangle? Insert(int w, int h);

    /// <summary>Takes back what was handed out at exactly this place.</summary>
    public abstract bool Remove(RectInt rect);

    /// <summary>The same for a rectangle with these parts. Once all of them are free it is one piece again.</summary>
    private protected bool Remove(RectInt rect, ref List<Rectangle>? parts)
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
        if (parts.TrueForAll(part => part.IsFree))
            parts = null;
        return true;
    }
}

/// <summary>A rectangle that is divided into rows, from its lower edge upwards.</summary>
public sealed class Column(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    List<Rectangle>? rows;
    int stacked;

    public int heightAvailable =>
        used ? 0
        : rows is null ? position.height
        : position.height - stacked;

    internal override bool IsFree => !used && rows is null;

    public override Rectangle? Insert(int w, int h)
    {
        if (used || position.width < w || position.height < h)
            return null;
        if (rows is null && (position.width, position.height) == (w, h))
        {
            used = true;
            return this;
        }
        if (rows is null)
            (rows, stacked) = ([], 0);
        foreach (Rectangle row in rows)
            if (row.Insert(w, h) is { } found)
                return found;
        if (heightAvailable < h)
            return null;
        var added = new Row(position.x, position.yMax - heightAvailable, position.width, h);
        rows.Add(added);
        stacked += h;
        // Low pieces leave the high rows to others.
        rows.Sort((a, b) => a.position.height.CompareTo(b.position.height));
        return added.Insert(w, h);
    }

    public override bool Remove(RectInt rect) => Remove(rect, ref rows);
}

/// <summary>A rectangle that is divided into columns, from its left edge to the right.</summary>
public sealed class Row(int x, int y, int width, int height) : Rectangle(x, y, width, height)
{
    List<Rectangle>? columns;
    int laid;

    public int widthAvailable =>
        used ? 0
        : columns is null ? position.width
        : position.width - laid;

    internal override bool IsFree => !used && columns is null;

    public override Rectangle? Insert(int w, int h)
    {
        if (used || position.width < w || position.height < h)
            return null;
        if (columns is null && (position.width, position.height) == (w, h))
        {
            used = true;
            return this;
        }
        if (columns is null)
            (columns, laid) = ([], 0);
        foreach (Rectangle column in columns)
            if (column.Insert(w, h) is { } found)
                return found;
        if (widthAvailable < w)
            return null;
        var added = new Column(position.xMax - widthAvailable, position.y, w, position.height);
        columns.Add(added);
        laid += w;
        return added.Insert(w, h);
    }

    public override bool Remove(RectInt rect) => Remove(rect, ref columns);
}
