using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Builds the meshes of sliced and tiled images. The sprite is divided into columns and rows, some of which are stretched or
/// repeated.
/// </summary>
static class ImageStrips
{
    /// <summary>The maximum number of repetitions in each direction. If more are needed, the tiles are stretched.</summary>
    const int MostTiles = 100;

    static readonly List<Strip> columns = [];
    static readonly List<Strip> rows = [];

    public static void Add(
        MeshBuilder vh,
        Sprite sprite,
        float unitsPerPixel,
        Rect area,
        Rect uv,
        Color color,
        bool repeats,
        bool hasCenter
    )
    {
        Vector4 border = sprite.border;
        Vector2 size = sprite.rect.size;
        Cut(columns, area.x, area.width, uv.x, uv.width, border.x, border.z, size.x, unitsPerPixel, repeats);
        Cut(rows, area.y, area.height, uv.y, uv.height, border.y, border.w, size.y, unitsPerPixel, repeats);
        foreach (ref readonly Strip row in CollectionsMarshal.AsSpan(rows))
        foreach (ref readonly Strip column in CollectionsMarshal.AsSpan(columns))
            if (hasCenter || !(row.IsMiddle && column.IsMiddle))
                vh.AddRectangle(
                    new(column.From, row.From, column.Length, row.Length),
                    new(column.UV, row.UV, column.UVLength, row.UVLength),
                    color
                );
    }

    /// <summary>
    /// Divides one direction into the first border, the center (stretched, or divided into tiles) and the last border.
    /// </summary>
    static void Cut(
        List<Strip> strips,
        float from,
        float length,
        float uv,
        float uvLength,
        float borderBefore,
        float borderAfter,
        float pixels,
        float unitsPerPixel,
        bool repeats
    )
    {
        strips.Clear();
        if (length <= 0f || pixels <= 0f)
            return;
        // An image that is smaller than its borders displays only the borders, at a smaller scale.
        float borders = (borderBefore + borderAfter) * unitsPerPixel;
        float scale = borders > length ? length / borders * unitsPerPixel : unitsPerPixel;
        float uvPerPixel = uvLength / pixels;
        float before = borderBefore * scale,
            after = borderAfter * scale;
        float middle = MathF.Max(length - before - after, 0f);
        float middlePixels = MathF.Max(pixels - borderBefore - borderAfter, 0f);
        float uvMiddle = uv + borderBefore * uvPerPixel;
        if (before > 0f)
            strips.Add(new(from, before, uv, borderBefore * uvPerPixel, false));
        float tile = repeats ? MathF.Max(middlePixels * unitsPerPixel, middle / MostTiles) : middle;
        for (float at = 0f; at < middle - 0.001f && tile > 0f; at += tile)
        {
            float part = MathF.Min(tile, middle - at);
            strips.Add(new(from + before + at, part, uvMiddle, middlePixels * uvPerPixel * (part / tile), true));
        }
        if (after > 0f)
            strips.Add(
                new(from + length - after, after, uv + uvLength - borderAfter * uvPerPixel, borderAfter * uvPerPixel, false)
            );
    }

    readonly record struct Strip(float From, float Length, float UV, float UVLength, bool IsMiddle);
}
