using Engine;
using Vector2 = System.Numerics.Vector2;

namespace Tables;

/// <summary>
/// Creates the lookup textures of the SMAA antialiasing. An edge is a row of steps between pixels. At both ends, other edges
/// can cross it, which results in 16 patterns. The line that a pattern approximates covers parts of the pixels on both sides of
/// the edge.
/// </summary>
static class SmaaTables
{
    const int MaxDistance = 16;

    /// <summary>
    /// The row or column of cells in the area texture for each combination of crossing edges at an end: none, on the pixel's
    /// side, on the other side, and on both sides. The shader calculates the same numbers.
    /// </summary>
    static readonly int[] patternCells = [0, 3, 1, 4];

    /// <summary>
    /// Creates the texture of covered areas. It has a cell for each pattern, whose axes are the square roots of the distances
    /// to both ends.
    /// </summary>
    public static Texture2D CreateAreaTexture()
    {
        const int size = MaxDistance * 5;
        var pixels = new Color[size * size];
        for (int left = 0; left < 4; left++)
        for (int right = 0; right < 4; right++)
        for (int i = 0; i < MaxDistance * MaxDistance; i++)
        {
            var (x, y) = (i % MaxDistance, i / MaxDistance);
            Vector2 areas = GetCoveredAreas(left, right, x * x, y * y);
            pixels[(patternCells[right] * MaxDistance + y) * size + patternCells[left] * MaxDistance + x] = new(
                areas.X,
                areas.Y,
                0f
            );
        }
        return CreateTexture(size, size, GraphicsFormat.R8G8_UNorm, FilterMode.Bilinear, pixels);
    }

    /// <param name="left">
    /// The crossing edges at the left end: 1 on the pixel's side, 2 on the other side, 3 on both sides.
    /// </param>
    /// <param name="leftDistance">The number of pixels between this pixel and the left end.</param>
    static Vector2 GetCoveredAreas(int left, int right, float leftDistance, float rightDistance)
    {
        float length = leftDistance + rightDistance + 1f;
        // Without a crossing edge, the line ends on the edge. With a crossing edge on one side, it ends at the center of the
        // pixel on that side. With crossing edges on both sides, it continues in the direction of the other end.
        float start = left == 3 ? -GetLineHeight(right) : GetLineHeight(left);
        float end = right == 3 ? -GetLineHeight(left) : GetLineHeight(right);
        if (start == 0f && end == 0f)
            return default;
        // If one end has no crossing edge, the line returns to the edge halfway.
        if (start == 0f)
            return leftDistance >= rightDistance ? GetArea(new(length / 2f, 0f), new(length, end), leftDistance) : default;
        if (end == 0f)
            return leftDistance <= rightDistance ? GetArea(new(0f, start), new(length / 2f, 0f), leftDistance) : default;
        if (start != end)
            return GetArea(new(0f, start), new(length, end), leftDistance);
        Vector2 down = GetArea(new(0f, start), new(length / 2f, 0f), leftDistance);
        Vector2 up = GetArea(new(length / 2f, 0f), new(length, end), leftDistance);
        return EnlargeShortEdge(length, down) + EnlargeShortEdge(length, up);
    }

    static float GetLineHeight(int crossing) =>
        crossing switch
        {
            1 => -0.5f,
            2 => 0.5f,
            _ => 0f,
        };

    /// <summary>Increases the areas of short edges, which would hardly be smoothed otherwise.</summary>
    static Vector2 EnlargeShortEdge(float length, Vector2 area) =>
        Vector2.Lerp(Vector2.SquareRoot(area * 2f) * 0.5f, area, Math.Clamp(length / 32f, 0f, 1f));

    /// <summary>Returns the area between the edge and a line within a pixel: below the edge and above the edge.</summary>
    static Vector2 GetArea(Vector2 start, Vector2 end, float pixel)
    {
        Vector2 direction = end - start;
        if (pixel + 1f <= start.X || pixel >= end.X)
            return default;
        float y1 = start.Y + direction.Y * (pixel - start.X) / direction.X;
        float y2 = start.Y + direction.Y * (pixel + 1f - start.X) / direction.X;
        if (MathF.Sign(y1) == MathF.Sign(y2) || MathF.Abs(y1) < 1e-4f || MathF.Abs(y2) < 1e-4f)
        {
            float signedArea = (y1 + y2) / 2f;
            return signedArea < 0f ? new(-signedArea, 0f) : new(0f, signedArea);
        }
        // The line crosses the edge within the pixel. It covers nothing beyond its ends.
        float crossing = start.X - start.Y * direction.X / direction.Y;
        float fraction = crossing - MathF.Floor(crossing);
        float first = crossing > start.X ? MathF.Abs(y1 * fraction / 2f) : 0f;
        float second = crossing < end.X ? MathF.Abs(y2 * (1f - fraction) / 2f) : 0f;
        bool startsBelow = (first > second ? y1 : -y2) < 0f;
        return startsBelow ? new(first, second) : new(second, first);
    }

    /// <summary>
    /// Creates the texture of search results: the number of the last two pixels of a search that still belong to the edge. The
    /// shader reads the average of four edges with one bilinear sample and uses it as the coordinates. The left half is for
    /// searches to the left, the right half for searches to the right.
    /// </summary>
    public static Texture2D CreateSearchTexture()
    {
        const int steps = 33;
        const int width = 64;
        const int height = 16;
        var pixels = new Color[width * height];
        var edgesBySample = new Dictionary<int, int>();
        for (int edges = 0; edges < 16; edges++)
            edgesBySample[(int)MathF.Round(GetBilinearSample(edges) * 32f)] = edges;
        for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
        {
            // Stored upside down. Only the half in which the edge continues is stored.
            if (
                !edgesBySample.TryGetValue(x % steps, out int crossingEdges)
                || !edgesBySample.TryGetValue(steps - 1 - y, out int parallelEdges)
            )
                continue;
            int length = x < steps ? SearchLeft(crossingEdges, parallelEdges) : SearchRight(crossingEdges, parallelEdges);
            pixels[y * width + x] = new(length * 127f / 255f, 0f, 0f);
        }
        return CreateTexture(width, height, GraphicsFormat.R8_UNorm, FilterMode.Point, pixels);
    }

    /// <summary>Returns the result of a bilinear sample at an eighth and a quarter of a texel from the fourth edge.</summary>
    static float GetBilinearSample(int edges)
    {
        float first = GetEdge(edges, 0) * 0.25f + GetEdge(edges, 1) * 0.75f;
        float second = GetEdge(edges, 2) * 0.25f + GetEdge(edges, 3) * 0.75f;
        return first * 0.125f + second * 0.875f;
    }

    static int SearchLeft(int crossingEdges, int parallelEdges)
    {
        if (GetEdge(parallelEdges, 3) == 0)
            return 0;
        return GetEdge(parallelEdges, 2) == 1 && GetEdge(crossingEdges, 1) == 0 && GetEdge(crossingEdges, 3) == 0 ? 2 : 1;
    }

    static int SearchRight(int crossingEdges, int parallelEdges)
    {
        if (GetEdge(parallelEdges, 3) == 0 || GetEdge(crossingEdges, 1) == 1 || GetEdge(crossingEdges, 3) == 1)
            return 0;
        return GetEdge(parallelEdges, 2) == 1 && GetEdge(crossingEdges, 0) == 0 && GetEdge(crossingEdges, 2) == 0 ? 2 : 1;
    }

    static int GetEdge(int edges, int index) => edges >> index & 1;

    static Texture2D CreateTexture(int width, int height, GraphicsFormat format, FilterMode filter, Color[] pixels)
    {
        var texture = new Texture2D(width, height, format) { filterMode = filter, wrapMode = TextureWrapMode.Clamp };
        texture.SetPixels(pixels);
        return texture;
    }
}
