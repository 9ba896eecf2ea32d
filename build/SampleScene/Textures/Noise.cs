namespace SampleScene.Textures;

/// <summary>
/// Random patterns on the unit square. They tile seamlessly, because frequencies are integer numbers of cells.
/// </summary>
static class Noise
{
    /// <summary>Returns the random number of a cell, from 0 to 1.</summary>
    public static float Hash(int x, int y, int seed)
    {
        uint h = (uint)x * 0x9E3779B1u ^ (uint)y * 0x85EBCA77u ^ (uint)seed * 0xC2B2AE3Du;
        h = (h ^ h >> 15) * 0x2C1B3C6Du;
        h = (h ^ h >> 12) * 0x297A2D39u;
        return (h ^ h >> 15) / (float)uint.MaxValue;
    }

    /// <summary>Returns smooth noise from 0 to 1.</summary>
    public static float GetSmooth(float u, float v, int cells, int seed) => GetSmooth(u, v, cells, cells, seed);

    public static float GetSmooth(float u, float v, int cellsU, int cellsV, int seed)
    {
        float x = u * cellsU;
        float y = v * cellsV;
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(y);
        float s = Ease(x - column);
        float t = Ease(y - row);
        float GetCorner(int i, int j) => Hash(Wrap(column + i, cellsU), Wrap(row + j, cellsV), seed);
        float low = GetCorner(0, 0) + (GetCorner(1, 0) - GetCorner(0, 0)) * s;
        float high = GetCorner(0, 1) + (GetCorner(1, 1) - GetCorner(0, 1)) * s;
        return low + (high - low) * t;
    }

    /// <summary>
    /// Returns the sum of several octaves of noise, from 0 to 1. Each octave has twice the frequency and half the amplitude.
    /// </summary>
    public static float GetFractal(float u, float v, int cells, int octaves, int seed)
    {
        float sum = 0f;
        float total = 0f;
        float amplitude = 1f;
        for (int i = 0; i < octaves; i++, amplitude *= 0.5f, cells *= 2)
        {
            sum += GetSmooth(u, v, cells, seed + i) * amplitude;
            total += amplitude;
        }
        return sum / total;
    }

    /// <summary>
    /// Returns cellular noise: the distances to the two nearest random points, in cells, and the random number of the nearest
    /// point, from 0 to 1.
    /// </summary>
    public static (float nearest, float second, float id) GetCellular(float u, float v, int cells, int seed)
    {
        float x = u * cells;
        float y = v * cells;
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(y);
        float nearest = float.MaxValue;
        float second = float.MaxValue;
        float id = 0f;
        for (int j = row - 1; j <= row + 1; j++)
        {
            for (int i = column - 1; i <= column + 1; i++)
            {
                int a = Wrap(i, cells);
                int b = Wrap(j, cells);
                float dx = i + Hash(a, b, seed) - x;
                float dy = j + Hash(a, b, seed + 1) - y;
                float distance = MathF.Sqrt(dx * dx + dy * dy);
                if (distance < nearest)
                    (nearest, second, id) = (distance, nearest, Hash(a, b, seed + 2));
                else
                    second = MathF.Min(second, distance);
            }
        }
        return (nearest, second, id);
    }

    /// <summary>
    /// Returns a pattern of short strokes in all directions: the coverage of the point by the top stroke, from 0 to 1, and the
    /// random number of that stroke.
    /// </summary>
    public static (float cover, float id) GetStrokes(float u, float v, int cells, float length, float width, int seed)
    {
        float x = u * cells;
        float y = v * cells;
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(y);
        float top = -1f;
        float cover = 0f;
        for (int j = row - 1; j <= row + 1; j++)
        {
            for (int i = column - 1; i <= column + 1; i++)
            {
                int a = Wrap(i, cells);
                int b = Wrap(j, cells);
                float id = Hash(a, b, seed);
                var (sin, cos) = MathF.SinCos(Hash(a, b, seed + 1) * MathF.PI);
                float dx = x - i - Hash(a, b, seed + 2);
                float dy = y - j - Hash(a, b, seed + 3);
                float lengthFraction = MathF.Abs(dx * cos + dy * sin) / length;
                float widthFraction = MathF.Abs(dy * cos - dx * sin) / (width * (1f - lengthFraction * lengthFraction));
                if (lengthFraction >= 1f || widthFraction >= 1f || id <= top)
                    continue;
                top = id;
                cover = 1f - widthFraction * widthFraction;
            }
        }
        return (cover, top);
    }

    static float Ease(float t) => t * t * t * (t * (t * 6f - 15f) + 10f);

    static int Wrap(int value, int length) => (value % length + length) % length;
}
