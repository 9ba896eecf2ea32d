namespace Engine.UI;

/// <summary>Builds the meshes of images that are only partly visible.</summary>
static class ImageFill
{
    public static void Add(
        MeshBuilder vh,
        Rect area,
        Rect uv,
        Color color,
        FillMethod method,
        float amount,
        int origin,
        bool clockwise
    )
    {
        if (amount <= 0f)
            return;
        if (amount >= 1f)
            vh.AddRectangle(area, uv, color);
        else if (method == FillMethod.Radial)
            AddSector(vh, area, uv, color, amount, origin, clockwise);
        else
        {
            bool isHorizontal = method == FillMethod.Horizontal;
            float from = origin == 1 ? 1f - amount : 0f;
            Rect part = isHorizontal ? new(from, 0f, amount, 1f) : new(0f, from, 1f, amount);
            vh.AddRectangle(Within(area, part), Within(uv, part), color);
        }
    }

    /// <summary>
    /// Adds the sector between two directions from the center, including the corners of the rectangle between them.
    /// </summary>
    static void AddSector(MeshBuilder vh, Rect area, Rect uv, Color color, float amount, int origin, bool clockwise)
    {
        Span<UIVertex> corners = stackalloc UIVertex[7];
        int count = 0;
        corners[count++] = Corner(area, uv, color, new(0.5f, 0.5f));
        // Positions on the edge are given in eighths of a turn, counterclockwise from the center of the lower edge. Odd numbers
        // are corners.
        float begin = origin * 2f;
        float turn = clockwise ? -1f : 1f;
        float length = amount * 8f;
        corners[count++] = Corner(area, uv, color, OnEdge(begin));
        for (float at = 1f; at < length; at += 2f)
            corners[count++] = Corner(area, uv, color, OnEdge(begin + at * turn));
        corners[count++] = Corner(area, uv, color, OnEdge(begin + length * turn));
        vh.AddFan(corners[..count]);
    }

    /// <summary>Returns the point on the edge of the unit square in a direction, which is given in eighths of a turn.</summary>
    static Vector2 OnEdge(float eighths)
    {
        float angle = (eighths * 0.25f - 0.5f) * MathF.PI;
        var way = new Vector2(MathF.Cos(angle), MathF.Sin(angle));
        return new Vector2(0.5f, 0.5f) + way * (0.5f / MathF.Max(MathF.Abs(way.x), MathF.Abs(way.y)));
    }

    static UIVertex Corner(Rect area, Rect uv, Color color, Vector2 at) =>
        new()
        {
            position = new(area.x + area.width * at.x, area.y + area.height * at.y, 0f),
            color = color.ToRgba32(),
            uv0 = new(uv.x + uv.width * at.x, uv.y + uv.height * at.y, 0f, 0f),
        };

    static Rect Within(Rect r, Rect part) =>
        new(r.x + r.width * part.x, r.y + r.height * part.y, r.width * part.width, r.height * part.height);
}
