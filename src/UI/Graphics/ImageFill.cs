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
            float start = origin == 1 ? 1f - amount : 0f;
            Rect visiblePart = isHorizontal ? new(start, 0f, amount, 1f) : new(0f, start, 1f, amount);
            vh.AddRectangle(GetSubRect(area, visiblePart), GetSubRect(uv, visiblePart), color);
        }
    }

    /// <summary>
    /// Adds the sector between two directions from the center, including the corners of the rectangle between them.
    /// </summary>
    static void AddSector(MeshBuilder vh, Rect area, Rect uv, Color color, float amount, int origin, bool clockwise)
    {
        Span<UIVertex> corners = stackalloc UIVertex[7];
        int count = 0;
        corners[count++] = CreateVertex(area, uv, color, new(0.5f, 0.5f));
        // Positions on the edge are given in eighths of a turn, counterclockwise from the center of the lower edge. Odd numbers
        // are corners.
        float start = origin * 2f;
        float direction = clockwise ? -1f : 1f;
        float length = amount * 8f;
        corners[count++] = CreateVertex(area, uv, color, GetEdgePoint(start));
        for (float distance = 1f; distance < length; distance += 2f)
            corners[count++] = CreateVertex(area, uv, color, GetEdgePoint(start + distance * direction));
        corners[count++] = CreateVertex(area, uv, color, GetEdgePoint(start + length * direction));
        vh.AddFan(corners[..count]);
    }

    /// <summary>Returns the point on the edge of the unit square in a direction, which is given in eighths of a turn.</summary>
    static Vector2 GetEdgePoint(float eighths)
    {
        float angle = (eighths * 0.25f - 0.5f) * MathF.PI;
        var direction = new Vector2(MathF.Cos(angle), MathF.Sin(angle));
        return new Vector2(0.5f, 0.5f) + direction * (0.5f / MathF.Max(MathF.Abs(direction.x), MathF.Abs(direction.y)));
    }

    static UIVertex CreateVertex(Rect area, Rect uv, Color color, Vector2 point) =>
        new()
        {
            position = new(area.x + area.width * point.x, area.y + area.height * point.y, 0f),
            color = color.ToRgba32(),
            uv0 = new(uv.x + uv.width * point.x, uv.y + uv.height * point.y, 0f, 0f),
        };

    static Rect GetSubRect(Rect r, Rect part) =>
        new(r.x + r.width * part.x, r.y + r.height * part.y, r.width * part.width, r.height * part.height);
}
