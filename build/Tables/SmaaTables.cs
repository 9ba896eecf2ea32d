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
    const int Distances = 16;

    /// <summary>
    /// The index of a pattern's cell in the texture, by the value that the shader finds at an end: 0, 1, 3 or 4.
    /// </summary>
    static readonly int[] places = [0, 3, 1, 4];

    /// <summary>
    /// Creates the texture of covered areas. It has a cell for each pattern, whose axes are the square roots of the distances
    /// to both ends.
    /// </summary>
    public static Texture2D MakeArea()
    {
        const int size = Distances * 5;
        var pixels = new Color[size * size];
        for (int left = 0; left < 4; left++)
        for (int right = 0; right < 4; right++)
        for (int i = 0; i < Distances * Distances; i++)
        {
            var (x, y) = (i % Distances, i / Distances);
            Vector2 covered = Covered(left, right, x * x, y * y);
            pixels[(places[right] * Distances + y) * size + places[left] * Distances + x] = new(covered.X, covered.Y, 0f);
        }
        return Make(size, size, GraphicsFormat.R8G8_UNorm, FilterMode.Bilinear, pixels);
    }

    /// <param name="left">
    /// The crossing edges at the left end: 1 on the pixel's side, 2 on the other side, 3 on both sides.
    /// </param>
    /// <param name="toLeft">The number of pixels between this pixel and the left end.</param>
    static Vector2 Covered(int left, int right, float toLeft, float toRight)
    {
        float length = toLeft + toRight + 1f;
        // Without a crossing edge, the line ends on the edge. With a crossing edge on one side, it ends at the center of the
        // pixel on that side. With crossing edges on both sides, it continues in the direction of the other end.
        float start = left == 3 ? -Height(right) : Height(left);
        float end = right == 3 ? -Height(left) : Height(right);
        if (start == 0f && end == 0f)
            return default;
        // If one end has no crossing edge, the line returns to the edge halfway.
        if (start == 0f)
            return toLeft >= toRight ? Area(new(length / 2f, 0f), new(length, end), toLeft) : default;
        if (end == 0f)
            return toLeft <= toRight ? Area(new(0f, start), new(length / 2f, 0f), toLeft) : default;
        if (start != end)
            return Area(new(0f, start), new(length, end), toLeft);
        Vector2 down = Area(new(0f, start), new(length / 2f, 0f), toLeft);
        Vector2 up = Area(new(length / 2f, 0f), new(length, end), toLeft);
        return Softened(length, down) + Softened(length, up);
    }

    static float Height(int crossing) =>
        crossing switch
        {
            1 => -0.5f,
            2 => 0.5f,
            _ => 0f,
        };

    /// <summary>Increases the areas of short edges, which would hardly be smoothed otherwise.</summary>
    static Vector2 Softened(float length, Vector2 area) =>
        Vector2.Lerp(Vector2.SquareRoot(area * 2f) * 0.5f, area, Math.Clamp(length / 32f, 0f, 1f));

    /// <summary>Returns the area between the edge and a line within a pixel: below the edge and above the edge.</summary>
    static Vector2 Area(Vector2 from, Vector2 to, float pixel)
    {
        Vector2 way = to - from;
        if (pixel + 1f <= from.X || pixel >= to.X)
            return default;
        float y1 = from.Y + way.Y * (pixel - from.X) / way.X;
        float y2 = from.Y + way.Y * (pixel + 1f - from.X) / way.X;
        if (MathF.Sign(y1) == MathF.Sign(y2) || MathF.Abs(y1) < 1e-4f || MathF.Abs(y2) < 1e-4f)
        {
            float area = (y1 + y2) / 2f;
            return area < 0f ? new(-area, 0f) : new(0f, area);
        }
        // The line crosses the edge within the pixel. It covers nothing beyond its ends.
        float crossing = from.X - from.Y * way.X / way.Y;
        float share = crossing - MathF.Floor(crossing);
        float first = crossing > from.X ? MathF.Abs(y1 * share / 2f) : 0f;
        float second = crossing < to.X ? MathF.Abs(y2 * (1f - share) / 2f) : 0f;
        bool startsBelow = (first > second ? y1 : -y2) < 0f;
        return startsBelow ? new(first, second) : new(second, first);
    }

    /// <summary>
    /// Creates the texture of search results: the number of the last two pixels of a search that still belong to the edge. The
    /// shader reads the average of four edges with one bilinear sample and uses it as the coordinates. The left half is for
    /// searches to the left, the right half for searches to the right.
    /// </summary>
    public static Texture2D MakeSearch()
    {
        const int steps = 33;
        const int width = 64;
        const int height = 16;
        var pixels = new Color[width * height];
        var mixes = new Dictionary<int, int>();
        for (int edges = 0; edges < 16; edges++)
            mixes[(int)MathF.Round(Mix(edges) * 32f)] = edges;
        for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
        {
            // Stored upside down. Only the half in which the edge continues is stored.
            if (!mixes.TryGetValue(x % steps, out int across) || !mixes.TryGetValue(steps - 1 - y, out int along))
                continue;
            int length = x < steps ? ToLeft(across, along) : ToRight(across, along);
            pixels[y * width + x] = new(length * 127f / 255f, 0f, 0f);
        }
        return Make(width, height, GraphicsFormat.R8_UNorm, FilterMode.Point, pixels);
    }

    /// <summary>Returns the result of a bilinear sample at an eighth and a quarter of a texel from the fourth edge.</summary>
    static float Mix(int edges)
    {
        float first = Has(edges, 0) * 0.25f + Has(edges, 1) * 0.75f;
        float second = Has(edges, 2) * 0.25f + Has(edges, 3) * 0.75f;
        return first * 0.125f + second * 0.875f;
    }

    static int ToLeft(int across, int along)
    {
        if (Has(along, 3) == 0)
            return 0;
        return Has(along, 2) == 1 && Has(across, 1) == 0 && Has(across, 3) == 0 ? 2 : 1;
    }

    static int ToRight(int across, int along)
    {
        if (Has(along, 3) == 0 || Has(across, 1) == 1 || Has(across, 3) == 1)
            return 0;
        return Has(along, 2) == 1 && Has(across, 0) == 0 && Has(across, 2) == 0 ? 2 : 1;
    }

    static int Has(int edges, int number) => edges >> number & 1;

    static Texture2D Make(int width, int height, GraphicsFormat format, FilterMode filter, Color[] pixels)
    {
        var texture = new Texture2D(width, height, format) { filterMode = filter, wrapMode = TextureWrapMode.Clamp };
        texture.SetPixels(pixels);
        return texture;
    }
}
