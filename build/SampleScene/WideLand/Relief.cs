using Engine;
using LandTiles;
using SampleScene.Textures;

namespace SampleScene.WideLand;

/// <summary>
/// The shape of the open-world terrain: a river flows through a valley into a lake, between hills that rise to bare mountains.
/// All water is at <see cref="WaterLevel"/>.
/// </summary>
sealed class Relief
{
    public const int Size = 2048;
    public const float WaterLevel = 20f;

    /// <summary>The distance by which tiles extend beyond the edge of the terrain.</summary>
    const int Margin = LandCut.Border << LandCut.Levels - 1;
    const int Side = Size + 2 * Margin + 1;

    /// <summary>The size of the largest hills.</summary>
    const float HillSize = 520f;

    public static readonly LandCut Cut = new(ChunksPerSide: 16, ChunkSize: 128, HeightMapSize: 129, HeightScale: 200f);
    public static readonly Vector2 Lake = new(690f, 560f);

    /// <summary>The heights, one per meter, row by row.</summary>
    readonly float[] heights = new float[Side * Side];

    public Relief() =>
        Parallel.For(
            0,
            Side,
            row =>
            {
                for (int column = 0; column < Side; column++)
                    heights[row * Side + column] = Lie(column - Margin, row - Margin);
            }
        );

    /// <summary>Returns the height at integer coordinates, which can be slightly outside the terrain.</summary>
    public float At(int x, int z) => heights[(z + Margin) * Side + x + Margin];

    public float Height(float x, float z)
    {
        float column = Math.Clamp(x + Margin, 0f, Side - 1.001f);
        float row = Math.Clamp(z + Margin, 0f, Side - 1.001f);
        int corner = (int)row * Side + (int)column;
        float near = Mathf.Lerp(heights[corner], heights[corner + 1], column % 1f);
        float far = Mathf.Lerp(heights[corner + Side], heights[corner + Side + 1], column % 1f);
        return Mathf.Lerp(near, far, row % 1f);
    }

    public Vector3 Normal(float x, float z) =>
        new Vector3(Height(x - 1f, z) - Height(x + 1f, z), 2f, Height(x, z - 1f) - Height(x, z + 1f)).normalized;

    /// <summary>
    /// Levels building sites. The terrain within the given distance gets the height of the nearest point, and a slope with the
    /// width <paramref name="bank"/> surrounds this area.
    /// </summary>
    public void Level(IEnumerable<Vector3> points, float distance, float bank)
    {
        var levels = new Dictionary<int, (float away, float height)>();
        foreach (Vector3 point in points)
        {
            int reach = (int)MathF.Ceiling(distance + bank);
            for (int row = -reach; row <= reach; row++)
            {
                for (int column = -reach; column <= reach; column++)
                {
                    var (x, z) = ((int)point.x + column + Margin, (int)point.z + row + Margin);
                    float away = new Vector2(x - Margin - point.x, z - Margin - point.z).magnitude;
                    bool isInside = x is >= 0 and < Side && z is >= 0 and < Side && away < distance + bank;
                    if (isInside && (!levels.TryGetValue(z * Side + x, out var nearest) || away < nearest.away))
                        levels[z * Side + x] = (away, point.y);
                }
            }
        }
        foreach (var (place, (away, height)) in levels)
            heights[place] = Mathf.Lerp(height, heights[place], Surfaces.Ramp(distance, distance + bank, away));
    }

    /// <summary>Returns the natural height, without building sites.</summary>
    static float Lie(float x, float z)
    {
        float bends = (Noise.Layers(x / Size, z / Size, 9, 4, 501) - 0.5f) * 190f;
        float toLake = (new Vector2(x, z) - Lake).magnitude;
        float toRiver = z > Lake.y ? DistanceToRiver(x, z) : toLake;
        float fromValley = toRiver + bends;
        float high = Surfaces.Ramp(110f, 800f, fromValley);
        float height = WaterLevel + 3f + Surfaces.Ramp(20f, 300f, fromValley) * 7f;
        height += (0.16f + high) * Eroded(x / HillSize, z / HillSize) * 140f * Surfaces.Ramp(20f, 280f, fromValley);
        // Limit the peaks to the maximum height of the file format.
        height = height < 150f ? height : 150f + 45f * (1f - MathF.Exp((150f - height) / 45f));

        // Both beds fall slowly, so that the depth of the water is visible.
        float shore = toLake + bends * 0.9f;
        height = Mathf.Lerp(height, WaterLevel - 0.6f - 11f * Surfaces.Ramp(190f, 60f, shore), Surfaces.Ramp(250f, 185f, shore));
        if (z > Lake.y)
            height = Mathf.Lerp(height, MathF.Min(height, WaterLevel - 2.4f), Surfaces.Ramp(24f, 7f, toRiver + bends * 0.06f));
        return height;
    }

    /// <summary>Returns the distance to the river north of the lake. The river enters the lake in a straight line.</summary>
    static float DistanceToRiver(float x, float z)
    {
        float way = z - Lake.y;
        float aside = 120f * (1f - MathF.Cos(way * 0.0047f)) - 34f * (1f - MathF.Cos(way * 0.0151f));
        float slant = 120f * 0.0047f * MathF.Sin(way * 0.0047f) - 34f * 0.0151f * MathF.Sin(way * 0.0151f);
        return MathF.Abs(x - Lake.x - aside) / MathF.Sqrt(1f + slant * slant);
    }

    /// <summary>
    /// Returns noise from 0 to about 1, whose higher octaves are weaker on steep slopes. This looks like erosion.
    /// </summary>
    static float Eroded(float x, float z)
    {
        float sum = 0f;
        float strength = 0.75f;
        Vector2 slope = default;
        for (int i = 0; i < 9; i++)
        {
            var (height, steepness) = Wave(x, z, 511 + i);
            slope += steepness;
            sum += strength * height / (1f + slope.sqrMagnitude);
            strength *= 0.5f;
            // Rotate the octaves, so that their grids are not aligned.
            (x, z) = (1.6f * x - 1.2f * z, 1.2f * x + 1.6f * z);
        }
        return sum;
    }

    /// <summary>Returns noise from 0 to 1 with one cell per unit, and its gradient.</summary>
    static (float height, Vector2 steepness) Wave(float x, float z, int seed)
    {
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(z);
        float u = x - column;
        float v = z - row;
        float a = Noise.Hash(column, row, seed);
        float b = Noise.Hash(column + 1, row, seed) - a;
        float c = Noise.Hash(column, row + 1, seed) - a;
        float d = Noise.Hash(column + 1, row + 1, seed) - a - b - c;
        float s = u * u * (3f - 2f * u);
        float t = v * v * (3f - 2f * v);
        Vector2 steepness = new(6f * u * (1f - u) * (b + d * t), 6f * v * (1f - v) * (c + d * s));
        return (a + b * s + c * t + d * s * t, steepness);
    }
}
