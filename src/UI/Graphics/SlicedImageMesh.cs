using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// Builds the meshes of sliced and tiled images. The sprite is divided into columns and rows, some of which are stretched or
/// repeated.
/// </summary>
static class SlicedImageMesh
{
    /// <summary>The maximum number of repetitions in each direction. If more are needed, the tiles are stretched.</summary>
    const int MaxTiles = 100;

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
        Divide(columns, area.x, area.width, uv.x, uv.width, border.x, border.z, size.x, unitsPerPixel, repeats);
        Divide(rows, area.y, area.height, uv.y, uv.height, border.y, border.w, size.y, unitsPerPixel, repeats);
        foreach (ref readonly Strip row in CollectionsMarshal.AsSpan(rows))
        foreach (ref readonly Strip column in CollectionsMarshal.AsSpan(columns))
            if (hasCenter || !(row.IsCenter && column.IsCenter))
                vh.AddRectangle(
                    new(column.Start, row.Start, column.Length, row.Length),
                    new(column.UV, row.UV, column.UVLength, row.UVLength),
                    color
                );
    }

    /// <summary>
    /// Divides one direction into the first border, the center (stretched, or divided into tiles) and the last border.
    /// </summary>
    static void Divide(
        List<Strip> strips,
        float start,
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
        float firstBorder = borderBefore * scale,
            lastBorder = borderAfter * scale;
        float centerLength = MathF.Max(length - firstBorder - lastBorder, 0f);
        float centerPixels = MathF.Max(pixels - borderBefore - borderAfter, 0f);
        float centerUV = uv + borderBefore * uvPerPixel;
        if (firstBorder > 0f)
            strips.Add(new(start, firstBorder, uv, borderBefore * uvPerPixel, false));
        float tile = repeats ? MathF.Max(centerPixels * unitsPerPixel, centerLength / MaxTiles) : centerLength;
        for (float offset = 0f; offset < centerLength - 0.001f && tile > 0f; offset += tile)
        {
            float tileLength = MathF.Min(tile, centerLength - offset);
            strips.Add(
                new(start + firstBorder + offset, tileLength, centerUV, centerPixels * uvPerPixel * (tileLength / tile), true)
            );
        }
        if (lastBorder > 0f)
            strips.Add(
                new(
                    start + length - lastBorder,
                    lastBorder,
                    uv + uvLength - borderAfter * uvPerPixel,
                    borderAfter * uvPerPixel,
                    false
                )
            );
    }

    readonly record struct Strip(float Start, float Length, float UV, float UVLength, bool IsCenter);
}
